import { onActivated, onDeactivated, onScopeDispose, ref, shallowReactive, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { reportUsage } from '#common/shell'
import type { Panel, PanelChat, PanelRequest, RequestValues } from './panel'

interface Opening {
  /** What the last request brought. */
  values: unknown[]
  /** Tells one opening from the next. */
  key: number
}

/** Which panels are open beside the chat. Buttons ask for them by `request`, everybody else by the bus. */
export function usePanels(chat: () => PanelChat | undefined, panels: readonly Panel[]) {
  const openings = shallowReactive(new Map<Panel, Opening>())
  let openingsSoFar = 0
  /** The one that lies over the others, and hides them. */
  const top = () => [...openings.keys()].at(-1)

  function answer(panel: Panel, beside: PanelChat, values: unknown[]) {
    const { concerns, staysOpen, beginsAnew, usage } = panel
    const last = openings.get(panel)
    if (concerns && !concerns(beside, ...values)) return
    if (usage) reportUsage({ dtxt: usage })
    if (staysOpen && !staysOpen(panel === top(), ...values)) return void openings.delete(panel)
    const isNew = !last || (typeof beginsAnew === 'function' ? beginsAnew(last.values, values) : beginsAnew)
    // whatever lay over it is below it now
    openings.delete(panel)
    openings.set(panel, { values, key: isNew ? ++openingsSoFar : last.key })
  }

  function request<Request extends PanelRequest>(name: Request, ...values: RequestValues<Request>) {
    const beside = chat()
    if (!beside) return
    for (const panel of openings.keys()) if (panel.makesRoomFor?.includes(name)) openings.delete(panel)
    for (const panel of panels) if (panel.request === name) answer(panel, beside, values)
  }

  const isOnShow = ref(true)
  onActivated(() => void (isOnShow.value = true))
  onDeactivated(() => void (isOnShow.value = false))
  const events = Object.fromEntries(
    panels.map(({ request: name }) => [name, (...values: never) => request(name, ...values)]),
  )
  let stopHearing = () => {}
  // Whoever finds nobody hearing opens his page elsewhere.
  watch(
    () => isOnShow.value && Boolean(chat()),
    isBesideChat => {
      stopHearing()
      stopHearing = isBesideChat ? $eventbus.hear(events) : () => {}
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => stopHearing())

  return {
    openings,
    request,
    top,
    isOnTop: (name: PanelRequest) => top()?.request === name,
    close: (panel: Panel) => void openings.delete(panel),
    closeTop() {
      const panel = top()
      if (panel) openings.delete(panel)
    },
    /** Another chat is opened. */
    leaveChat() {
      for (const panel of openings.keys()) if (!panel.outlivesChat) openings.delete(panel)
    },
  }
}

export type ChatPanelsState = ReturnType<typeof usePanels>
