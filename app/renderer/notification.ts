import '#web/base/theme/variables.css'
import '#web/base/theme/base.css'
import { createApp } from 'vue'
import PopUp from '#web/notification/pop-up/PopUp.vue'

// It waits hidden all day: no store, no controls.
createApp(PopUp).mount('#app')
