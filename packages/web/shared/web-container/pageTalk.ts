import type { GuestView, HostMessageSource } from '#constant/pageRuntime'
import { $eventbus } from '#common/eventbus'
import { type HostedPage, isHostedRequest } from '#common/hostedPages'
import { type Fields, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isTrustedPage } from '#http'
import { runHostCommand } from './hostCommands'

/** What a hosted page waits to be answered. */
export interface HostCommand {
  module: string
  messageId: string
  [field: string]: unknown
}

/** For the screen around the page. */
export interface PageTalkEvents {
  /** A record that the hosted page sent. */
  message: [record: unknown]
  /** The page asks the screen around for something: `callbackValue` answers. */
  cmd: [command: HostCommand]
  /** The page is ready for what the screen around has for it. */
  webLoaded: [command: HostCommand]
}

interface Surroundings {
  guest: () => GuestView | undefined
  tell: {
    [Name in keyof PageTalkEvents]: (value: PageTalkEvents[Name][0]) => void
  }
  view: Pick<HostedPage, 'webPartition' | 'userAgent' | 'windowOpenArgs'>
}

type Answer = Parameters<HostedPage['callbackValue']>[1]

/** Wishes of pages that bring a window, a dialog or another screen before the user, or a file to him. */
const showing = new Set(
  (
    'open-url open-webview-dialog open-meeting select-member schedule-edit preview-image ' +
    'openWin openByMultiTabs fileDownload previewFile previewPicture openSelectionComponent openSchedule ' +
    'showUserInfo WRshowUserInfo'
  ).split(' '),
)

function wishIn(channel: string, { module, event, type }: Fields): string {
  if (channel !== 'call-host-module') return textOf(type)
  return textOf(module === 'cmd' ? event : module)
}

/** For messages to the page at an address. Pages without an origin of their own cannot be told from others. */
function originOf(address: string) {
  const { origin } = URL.canParse(address) ? new URL(address) : { origin: 'null' }
  return origin === 'null' ? '*' : origin
}

/** What a hosted page may ask of the client, and what it hears. */
export function createPageTalk({ guest, tell, view }: Surroundings) {
  const address = () => guest()?.url ?? ''

  /**
   * Marked, so that the page's bridge does not send it back. The bridge posts it, too: no page that has taken the place
   * of the one that is meant gets hold of it.
   */
  const postMessage = (record: object, to = originOf(address())) =>
    guest()?.send('host-message', { ...record, messageSource: 'korvanePreload' }, to)

  /** Who waits for the answer of the screen around, by the question. */
  const asking = new Map<string, string>()

  function callbackValue(messageId: string, { result, error }: Answer, to = asking.get(messageId)) {
    asking.delete(messageId)
    const value = result === undefined ? error : result
    postMessage({ type: 'HOST_CALLBACK', value, messageId, isError: error }, to)
  }

  const hostedPage: HostedPage = Object.assign(Object.create(view) as typeof view, {
    address,
    postMessage: (record: object) => void postMessage(record),
    callbackValue,
  })

  /** The page that asks now. Another one that has taken its place hears no answer. */
  function askingPage(): HostedPage {
    const to = originOf(address())
    return Object.assign(Object.create(hostedPage) as HostedPage, {
      postMessage: (record: object) => void postMessage(record, to),
      callbackValue: (messageId: string, answer: Answer) => callbackValue(messageId, answer, to),
    })
  }

  const used = { click: 0, wish: '' }
  /**
   * Pages that are none of the service's put one thing before the user for each click of his, as in any browser. All
   * files that come with a click are one thing.
   */
  function mayShowNow(wish: string, click: number) {
    if (isTrustedPage(address())) return true
    if (click > used.click) return Boolean(Object.assign(used, { click, wish }))
    return click === used.click && wish === 'fileDownload' && wish === used.wish
  }

  /** What no one else knows is for the screen around. */
  function onRequest(record: Fields) {
    if (isHostedRequest(record.type)) {
      pageActions.handleHostedPageRequest({ request: record, page: askingPage() }).catch(() => {})
      return
    }
    $eventbus.$emit('specialListener', record)
    tell.message(record)
  }

  function onCommand(record: Fields) {
    if (record.module !== 'cmd' && record.module !== 'web-loaded') {
      return void runHostCommand(record, askingPage())
    }
    asking.set(textOf(record.messageId), originOf(address()))
    tell[record.module === 'cmd' ? 'cmd' : 'webLoaded'](record as unknown as HostCommand)
  }

  function hear(channel: string, record: unknown, source?: unknown) {
    if (!isRecord(record)) return
    const { frame, click = 0 } = (source ?? {}) as Partial<HostMessageSource>
    if (frame !== undefined && !isTrustedPage(frame)) {
      return logger.warn({ message: '网页内的框架不可信，未处理其消息', extra: { type: record.type } })
    }
    const wish = wishIn(channel, record)
    if (showing.has(wish) && !mayShowNow(wish, click)) {
      return logger.warn({ message: '用户未点击，拒绝网页打开窗口', extra: { type: wish } })
    }
    if (channel === 'call-host-module') onCommand(record)
    else onRequest(record)
  }

  return { hostedPage, hear, postMessage: hostedPage.postMessage, callbackValue }
}
