import { createApp } from 'vue'
import App from '#web/app/App.vue'

createApp(App, { greeting: 'Korvane' }).mount('#app')
