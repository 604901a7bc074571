import '#web/base/theme/variables.css'
import '#web/base/theme/base.css'
import { createApp } from 'vue'
import CapturePage from '#web/screen-capture/CapturePage.vue'

// One waits hidden for each display, all day: no store, no controls.
createApp(CapturePage).mount('#app')
