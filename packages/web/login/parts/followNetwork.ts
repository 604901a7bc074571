import { onBeforeUnmount, onMounted } from 'vue'
import { useCommonStore } from '#web/base'

/** The page's network flag follows the message service, and before anybody is signed in, the system. */
export function followNetwork() {
  const common = useCommonStore()
  const follow = ({ type }: Event) => common.update_on_line(type === 'online')
  onMounted(() => {
    addEventListener('online', follow)
    addEventListener('offline', follow)
  })
  onBeforeUnmount(() => {
    removeEventListener('online', follow)
    removeEventListener('offline', follow)
  })
}
