import { createApp } from 'vue'
import { kit } from '#web/base'
import SamplePage from '#web/base/sample/SamplePage.vue'

createApp(SamplePage).use(kit).mount('#app')
