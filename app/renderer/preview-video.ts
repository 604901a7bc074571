import { notBuiltPage } from '#web/base'
import { startSatellite } from './satellite'

void startSatellite(notBuiltPage('PreviewVideo', true))
