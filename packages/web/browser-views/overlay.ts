import { onMounted, onUpdated, ref, shallowRef, type ShallowRef } from 'vue'
import { logger } from '#common/logger'
import { askShell, bridge, hearShell } from '#common/shell'

/** "load-error", "loadError" and "LoadError" name the same route. */
const nameOf = (route: string) =>
  route.replace(/(?:^|-)([a-z])/g, (_all, letter: string) => letter.toUpperCase())

/** What the overlay shows. The window that opened it says so as soon as this page has loaded, and again for new props. */
export function useOverlayRoute() {
  const route = ref(nameOf(location.hash.slice(1) || 'loading'))
  const props = shallowRef<Record<string, unknown>>({})
  hearShell({
    'browser.miniApp'(given, newProps = {}) {
      logger.info({ message: 'browser.miniApp', extra: { route: given } })
      route.value = nameOf(given)
      props.value = newProps
    },
  })
  return { route, props }
}

const ownId = () => bridge()?.browserInfo.webContentsId ?? 0

export const closeOverlay = () => void askShell('browser.closeView', ownId()).catch(() => {})

type Place = Parameters<typeof place>[0]
const place = (options: { offset: object; size?: [number, number]; focus?: boolean }) =>
  askShell('browser.showView', ownId(), options).catch((error: unknown) =>
    logger.error({ message: '显示浮层失败', extra: { error } }),
  )
export const showOverlay = (offset: Place['offset']) => place({ offset })

/**
 * Shows the overlay as large as the element, and again whenever that is drawn anew. The keyboard stays with the page in
 * which somebody may be typing.
 */
export function useFittingOverlay(
  element: Readonly<ShallowRef<HTMLElement | null>>,
  offset: () => Place['offset'],
) {
  const fit = () => {
    const { offsetWidth = 0, offsetHeight = 0 } = element.value ?? {}
    void place({ offset: offset(), size: [offsetWidth + 4, offsetHeight + 4], focus: false })
  }
  onMounted(fit)
  onUpdated(fit)
}
