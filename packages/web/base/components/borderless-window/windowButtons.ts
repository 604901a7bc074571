import { askShell, hearShell, runCommand } from '#common/shell'
import { onMounted, onScopeDispose, ref } from 'vue'
import { logger } from '#common/logger'

/** A hint that is still open would come back with the window. */
const hintFadesAfter = 50

/** State and commands of the buttons that a frameless window draws itself. */
export function useWindowButtons(isMac: boolean) {
  const isFullScreen = ref(false)
  const isMax = ref(false)
  /** The button whose hint shows. */
  const hinted = ref('')
  let pending: ReturnType<typeof setTimeout> | undefined

  function send(action: 'win-close' | 'win-minimize') {
    if (isMac) return runCommand(action)
    hinted.value = ''
    clearTimeout(pending)
    pending = setTimeout(() => runCommand(action), hintFadesAfter)
  }

  function turnFullScreen() {
    runCommand('win-setFullScreen', { flag: !isFullScreen.value })
    isFullScreen.value = !isFullScreen.value
  }

  async function winMax() {
    hinted.value = ''
    if (await askShell('win-isFullScreen')) turnFullScreen()
    else runCommand(isMax.value ? 'win-unmaximize' : 'win-maximize')
  }

  function macFullScreen() {
    turnFullScreen()
    if (!isFullScreen.value) return
    askShell('update-screen-cache').catch((error: unknown) =>
      logger.warn({ message: '更新屏幕缓存失败', extra: { error } }),
    )
  }

  const onMaximised = () => (isMax.value = true)
  const onNormal = () => (isMax.value = false)
  const onResized = async () => (isFullScreen.value = await askShell('win-isFullScreen'))

  onScopeDispose(
    hearShell({
      'win-resize': onResized,
      'win-maximize': onMaximised,
      'win-unmaximize': onNormal,
      'win-restore': onNormal,
    }),
  )
  onMounted(async () => (isMax.value = await askShell('win-isMaximized')))
  // the buttons may come into a window that is in full screen already
  onMounted(onResized)

  return {
    isFullScreen,
    isMax,
    hinted,
    closeWindow: () => send('win-close'),
    miniWindow: () => send('win-minimize'),
    winMax,
    macFullScreen,
  }
}
