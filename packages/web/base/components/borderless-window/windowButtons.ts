import { onBeforeUnmount, onMounted, ref } from 'vue'
import { logger } from '#common/logger'
import { type Korvane, type Renderer } from '#preload/bridge'

export interface WindowBridge {
  korvane: Pick<Korvane, 'invoke' | 'messaging'>
  renderer: Pick<Renderer, 'cmdAsync' | 'subscribeEvent' | 'unSubscribeEvent'>
}

/** A hint that is still open would come back with the window. */
const hintFadesAfter = 50

/** State and commands of the buttons that a frameless window draws itself. */
export function useWindowButtons(isMac: boolean, { korvane, renderer }: WindowBridge = globalThis) {
  const isFullScreen = ref(false)
  const isMax = ref(false)
  /** The button whose hint shows. */
  const hinted = ref('')
  let pending: ReturnType<typeof setTimeout> | undefined

  function send(action: 'win-close' | 'win-minimize') {
    if (isMac) return renderer.cmdAsync(action)
    hinted.value = ''
    clearTimeout(pending)
    pending = setTimeout(() => renderer.cmdAsync(action), hintFadesAfter)
  }

  function turnFullScreen() {
    renderer.cmdAsync('win-setFullScreen', { flag: !isFullScreen.value })
    isFullScreen.value = !isFullScreen.value
  }

  async function winMax() {
    hinted.value = ''
    if (await korvane.invoke('win-isFullScreen')) turnFullScreen()
    else renderer.cmdAsync(isMax.value ? 'win-unmaximize' : 'win-maximize')
  }

  function macFullScreen() {
    turnFullScreen()
    if (!isFullScreen.value) return
    korvane
      .invoke('update-screen-cache')
      .catch((error: unknown) => logger.warn({ message: '更新屏幕缓存失败', extra: { error } }))
  }

  const onMaximised = () => (isMax.value = true)
  const onNormal = () => (isMax.value = false)
  const onResized = async () => (isFullScreen.value = await korvane.invoke('win-isFullScreen'))

  onMounted(async () => {
    renderer.subscribeEvent('win-resize', onResized)
    korvane.messaging.on('win-maximize', onMaximised)
    korvane.messaging.on('win-unmaximize', onNormal)
    korvane.messaging.on('win-restore', onNormal)
    isMax.value = await korvane.invoke('win-isMaximized')
  })

  onBeforeUnmount(() => {
    renderer.unSubscribeEvent('win-resize', onResized)
    korvane.messaging.removeListener('win-maximize', onMaximised)
    korvane.messaging.removeListener('win-unmaximize', onNormal)
    korvane.messaging.removeListener('win-restore', onNormal)
  })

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
