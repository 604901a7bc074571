import type { Page } from '#runtime/types'

/** What the rules below ask about pages. */
export interface PageRelations {
  /** An own page: its address at this moment is one of the client's page files. */
  isOwn(page: Page): boolean
  /** The page of the window that holds this one. */
  ownerPageId(page: Page): number | undefined
  mainPageId(): number | undefined
  isWidget(page: Page): boolean
  /** Whether the page asked for the other one to be opened. */
  opened(page: Page, otherId: unknown): boolean
  /** Whether the other page has opened this one, and holds its window. */
  isOpener(page: Page, otherId: unknown): boolean
}

type Rule = true | ((from: Page, args: readonly unknown[], pages: PageRelations) => boolean)
type Rules = Readonly<Record<string, Rule>>
type Relay = { webContentsId: unknown; channel: unknown }

const oneOf =
  (...fields: unknown[]): Rule =>
  (_from, [field]) =>
    fields.includes(field)
const itself: Rule = (from, [id]) => id === from.id
const openedByIt: Rule = (from, [id], pages) => pages.opened(from, id)
const itselfOrOpened: Rule = (from, [id], pages) =>
  id === undefined || id === from.id || pages.opened(from, id)

/** `targets` says for each channel which page it may go to. */
const relaysTo =
  (targets: Record<string, (from: Page, id: unknown, pages: PageRelations) => boolean>): Rule =>
  (from, [relay], pages) => {
    const { webContentsId, channel } = (relay ?? {}) as Relay
    return (
      typeof channel === 'string' &&
      Object.hasOwn(targets, channel) &&
      !!targets[channel]?.(from, webContentsId, pages)
    )
  }
const toOwner = (from: Page, id: unknown, pages: PageRelations) =>
  id !== undefined && id === pages.ownerPageId(from)
const toMain = (_from: Page, id: unknown, pages: PageRelations) =>
  id !== undefined && id === pages.mainPageId()

const relatesTo = (from: Page, id: unknown, pages: PageRelations) =>
  pages.opened(from, id) || pages.isOpener(from, id)

/** What every web page may do with the windows that it has opened. */
const ofWindows = {
  'browser.storePendingSessionStorage': (from, [entry], pages) =>
    pages.opened(from, (entry as { targetWebContentsId?: unknown } | undefined)?.targetWebContentsId),
  'browser.closeView': openedByIt,
  'browser.focusView': (from, [id], pages) => relatesTo(from, id, pages),
  sendToWebContents: relaysTo({ 'dataSync.sendPostMessage': relatesTo }),
} satisfies Rules

/**
 * Everything that web pages may reach in the shell. The client's own pages reach every channel; guests of an own
 * page reach nothing but their windows, they speak with that page alone.
 */
export const webPageRules = {
  guest: ofWindows,
  /** Web pages in the tabs of a browser window. */
  tab: {
    'browser.getBrowserInfoWhenPreload': true,
    'browser.consumePendingSessionStorage': itself,
    ...ofWindows,
    'browser.closeView': itselfOrOpened,
    'korvane.getContext': oneOf('tenantId'),
    sendToWebContents: relaysTo({
      'browser.onPostMessage': toOwner,
      'browser.windowClose': toOwner,
      'browser.downloadFile': toOwner,
      'dataSync.sendPostMessage': relatesTo,
    }),
  },
  /** A web page that fills a widget's window. */
  widget: {
    'browser.getBrowserInfoWhenPreload': true,
    'widget.dragMove': true,
    'widget.reloadSelf': true,
    'korvane.getContext': oneOf('locale', 'tenantId'),
    sendToWebContents: relaysTo({ 'dataSync.scheduleData': toMain, 'dataSync.todolistData': toMain }),
  },
} satisfies Record<string, Rules>

function rulesFor(page: Page, pages: PageRelations): Rules | undefined {
  if (page.kind === 'tab' || page.kind === 'guest') return webPageRules[page.kind]
  if (page.kind === 'web' && pages.isWidget(page)) return webPageRules.widget
}

/** Whether the page may use the channel, and with these arguments. */
export function mayReach(
  from: Page,
  channel: string,
  args: readonly unknown[],
  pages: PageRelations,
): boolean {
  if (pages.isOwn(from)) return true
  const rules = rulesFor(from, pages)
  const rule = rules && Object.hasOwn(rules, channel) ? rules[channel] : undefined
  return rule === true || (rule?.(from, args, pages) ?? false)
}
