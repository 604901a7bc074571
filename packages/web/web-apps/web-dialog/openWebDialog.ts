import type { WebDialog as DialogHandle, WebDialogOptions } from '#common/hostedPages'
import { logger } from '#common/logger'
import { withoutQuery } from '#http/address'
import { type Launched, launch } from '#web/base'
import { resolveOfflineApp } from '#web/shared/offline-apps/resolveOfflineApp'
import { lowestLayer } from './lowestLayer'
import type { WebDialogProps } from './useWebDialog'
import WebDialog from './WebDialog.vue'

interface Shown extends DialogHandle {
  readonly view: Launched<WebDialogProps>
  props: WebDialogProps
  update(changes: Partial<WebDialogProps>): void
}

/** Those that cover the page now. */
const open = new Set<Shown>()
/** Made by the first opening, hidden and shown again: its web view is there already. */
let shared: Shown | undefined

const topLayer = () => Math.max(lowestLayer, ...[...open].map(({ props }) => props.zIndex))

function mount(options: WebDialogOptions, url: string, zIndex: number, isShared: boolean, visible = true) {
  const container = document.querySelector('.KW-container') ?? undefined
  function close() {
    open.delete(shown)
    if (!isShared) return shown.view.close()
    shown.update({ visible: false, url: 'about:blank' })
    logger.info({ message: '公共webview重置url', extra: { url: 'about:blank' } })
  }
  const props: WebDialogProps = { options, url, visible, zIndex, close }
  const shown: Shown = {
    view: launch(WebDialog, props, { container }),
    props,
    close,
    update(changes) {
      shown.props = { ...shown.props, ...changes }
      shown.view.update(changes)
    },
  }
  if (visible) open.add(shown)
  return shown
}

/** A sign-out takes the page away in which it stood. */
function dropLost() {
  if (!shared || shared.view.element.isConnected) return
  open.delete(shared)
  shared.view.close()
  shared = undefined
}

/** Makes the shared dialog before somebody waits for it: a first web view takes its time. */
export function prepareWebDialog(): void {
  dropLost()
  shared ??= mount({}, 'about:blank', lowestLayer, true, false)
}

/** Shows the hidden shared dialog again, makes it, or makes one for this use alone. */
function show(options: WebDialogOptions, url: string) {
  dropLost()
  if (!shared && !options.partition)
    return (shared = mount(options, url, open.size ? topLayer() + 1 : lowestLayer, true))
  if (!shared || shared.props.visible || options.partition) return mount(options, url, topLayer() + 1, false)
  const { zIndex } = shared.props
  shared.update({ options, url, visible: true, zIndex: zIndex < topLayer() ? topLayer() + 1 : zIndex })
  open.add(shared)
  logger.info({ message: '公共webview重置url', extra: { url: withoutQuery(url) } })
  return shared
}

/** The box stands at once; the picker's page comes when its address is known. */
export async function openWebDialog(options: WebDialogOptions): Promise<DialogHandle> {
  const isPicker = options.resourceType === 'selectMembers'
  // A copy of its own: the same options given twice are two openings.
  const own = { ...options }
  const shown = show(own, isPicker ? '' : (options.url ?? ''))
  const isStillShown = () => open.has(shown) && shown.props.options === own
  if (isPicker) {
    const { url } = await resolveOfflineApp('sorrel-ec-base-fe')
    logger.info({ message: '加载选人组件地址', extra: { url: withoutQuery(url) } })
    if (isStillShown()) shown.update({ url })
  }
  return { close: () => isStillShown() && shown.close() }
}
