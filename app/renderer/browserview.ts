import { h } from 'vue'
import OverlayPage from '#web/browser-views/OverlayPage.vue'
import { useOverlayRoute } from '#web/browser-views/overlay'
import { startSatellite } from './satellite'

// The window that opened it speaks as soon as the page has loaded, which may be before it stands.
const overlay = useOverlayRoute()
void startSatellite(() => h(OverlayPage, { overlay }))
