import PreviewWindow from '#web/preview-image/PreviewWindow.vue'
import { startSatellite } from './satellite'

void startSatellite(PreviewWindow, { zoom: { width: 800, height: 600 } })
