import { type Ref, onBeforeUnmount, watch } from 'vue'
import { useRouter } from 'vue-router'
import { askShell, hearShell } from '#common/shell'

/** The panel stays in the window while the user is on another page, and with it while he is in another program. */
export function useWhenSeen(panel: Ref<HTMLElement | null>): (run: () => void) => void {
  const { currentRoute } = useRouter()
  let waiting: (() => void) | undefined

  const isSeen = async () =>
    panel.value?.checkVisibility({ visibilityProperty: true }) && (await askShell('win-isFocused'))

  async function look() {
    if (!waiting || !(await isSeen())) return
    waiting?.()
    waiting = undefined
  }
  const lookQuietly = () => void look().catch(() => {})

  watch(currentRoute, lookQuietly, { flush: 'post' })
  onBeforeUnmount(hearShell({ 'win-focus': lookQuietly }))

  return run => {
    waiting = run
    lookQuietly()
  }
}
