import PreviewWindow from '#web/preview-image/PreviewWindow.vue'
import { startSatellite } from './satellite'

void startSatellite(PreviewWindow, { zoom: { defaultWidth: 800, defaultHeight: 600 } })
