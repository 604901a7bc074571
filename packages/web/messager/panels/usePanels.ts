/*
 * Keeps a map from each open panel to its latest values and a key. Requests from buttons and from
 * the bus both end in `answer`, which opens, updates or closes the panel. Entries are replaced,
 * not changed in place, because the map is only shallowly reactive.
 */
import { shallowReactive } from 'vue'
import { notBuilt } from '#common/notBuilt'
import { useBusEvents } from '#web/base'
import { type Panel, type PanelChat, type PanelRequest, type RequestValues } from './panel'

interface Opening {
  /** What the last request brought. */
  values: unknown[]
  /** Tells one opening from the next. */
  key: number
}

/** Which panels are open beside the chat. Buttons ask for them by `request`, everybody else by the bus. */
export function usePanels(chat: () => PanelChat | undefined, panels: readonly Panel[]) {
  const openings = shallowReactive(new Map<Panel, Opening>())
  // Only counts up, so a panel that is closed and opened again gets a fresh key.
  let openingsSoFar = 0
  const built = panels.filter(({ view }) => view)

  function answer(panel: Panel, beside: PanelChat, values: unknown[]) {
    const { concerns, staysOpen, beginsAnew } = panel
    const last = openings.get(panel)
    // A request that does not concern this chat leaves an open panel as it is.
    if (concerns && !concerns(beside, ...values)) return
    if (staysOpen && !staysOpen(Boolean(last), ...values)) return void openings.delete(panel)
    // Opened first, a panel may get key 1; asked for again it keeps 1 and takes the new values,
    // unless `beginsAnew` holds, which gives it 2.
    const isNew = !last || (typeof beginsAnew === 'function' ? beginsAnew(last.values, values) : beginsAnew)
    openings.set(panel, { values, key: isNew ? ++openingsSoFar : last.key })
  }

  function request<Request extends PanelRequest>(name: Request, ...values: RequestValues<Request>) {
    const asked = built.filter(panel => panel.request === name)
    if (!asked.length) return void notBuilt(name).catch(() => {})
    const beside = chat()
    if (beside) for (const panel of asked) answer(panel, beside, values)
  }

  // Panels sharing a request name leave one handler here, but `request` reaches all of them.
  useBusEvents(
    Object.fromEntries(
      built.map(({ request: name }) => [name, (...values: never) => request(name, ...values)]),
    ),
  )

  return {
    openings,
    request,
    isOpen: (name: PanelRequest) => [...openings.keys()].some(panel => panel.request === name),
    close: (panel: Panel) => void openings.delete(panel),
    /** Another chat is opened. */
    leaveChat() {
      // A Map allows deleting during iteration without skipping a key.
      for (const panel of openings.keys()) if (!panel.outlivesChat) openings.delete(panel)
    },
  }
}

export type ChatPanelsState = ReturnType<typeof usePanels>
