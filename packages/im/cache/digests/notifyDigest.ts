/*
 * Keeps one list entry showing the newest unread notification of its account. An update goes
 * through build into sysInfo, which may take over its message and then lets analysisNotifyMessage
 * decide: a known unread one is shown at once, otherwise the service is asked and its answer
 * reaches show by way of take. The field notify remembers the known one, and querying holds back a
 * second request.
 */
import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import type { IMNotifyMessage } from '../notifications/notifyMessage'
import type { DigestUpdate, MessageUpdate } from '../types'
import { persist } from '../persist'
import { DigestEntry } from './entry'

type Request = Parameters<typeof KWIMCache.chat.getNotifyHistoryByTs>[0]

/** So late the client may be by the service's time, which it knows from answers. */
const LATENESS = 60_000

const askForNewest = (request: Request) =>
  KWIMCache.chat.getNotifyHistoryByTs({
    ...request,
    start: 0,
    size: 1,
    status: 'unread',
    ts: KWIMCache.getMessageManager().serviceNow() + LATENESS,
  })

/**
 * The entry of work or alarm notifications. It shows the newest one that is unread; how many are, the service is asked
 * in `notifications.ts`.
 */
export class IMNotifyDigest extends DigestEntry {
  mute = false
  declare message?: IMNotifyMessage
  notify?: IMNotifyMessage
  querying = false

  build(update: DigestUpdate): void {
    this.id = update.id || this.id
    this.type = (update.type || this.type) as this['type']
    // A count of 0 must get through and clear the old one, hence ?? here, whereas an empty id,
    // type or dateline leaves the former value.
    this.unreadNum = numberIn(update.unreadNum) ?? this.unreadNum
    if (typeof update.digest === 'string') this.digest = update.digest
    this.dateline = update.dateline || this.dateline
    this.sortTime = this.dateline
    this.mute = update.mute ?? KWIMCache.getProfileManager().isMute(this.id)
    this.sysInfo(update)
  }

  sysInfo(update: DigestUpdate): void {
    const message = update.message as IMNotifyMessage | undefined | null
    if (message && message.id !== this.message?.id && !this.isOlder(message)) {
      this.message = this.notify = message
    }
    // Runs even when the update brought no message, and asks the service if the one just taken
    // over isn't unread.
    this.analysisNotifyMessage({ force: Boolean(update.force) })
    KWIMCache.changed(this)
  }

  /** Whoever looks at old notifications loads them, and they arrive like new ones. */
  private isOlder({ dateline }: IMNotifyMessage): boolean {
    // With an unread one of dateline 200, one of 150 is refused; once the former is no longer
    // unread, 150 is accepted.
    return this.notify?.status === 'unread' && this.notify.dateline > dateline
  }

  /** Asks for the newest unread notification, unless it is known. */
  analysisNotifyMessage({ force = false }: { force?: boolean } = {}): void {
    if (!force && this.notify?.status === 'unread') return this.show(this.notify)
    // While a request is under way even a forced call ends here.
    if (this.querying) return
    this.querying = true
    persist(`newest of ${this.id}`, askForNewest, {
      watch: KWIMCache.getDigestManager().recounts.watch(this.id),
      alarm: this.id.endsWith('alarm'),
      sessionId: KWIMCache.getSessionId(),
      accessToken: KWIMCache.getAccessToken(),
      success: ({ list = [] }) => {
        this.querying = false
        // The entry may have been removed or replaced while the request ran; the answer is then
        // dropped.
        if (KWIMCache.getDigestManager().get(this.id) === this)
          this.take(list[0] as MessageUpdate | undefined)
      },
      error: err => {
        this.querying = false
        logger.info({ message: 'notify error(flag_730)', extra: { err } })
      },
    })
  }

  private take(newest?: MessageUpdate | null): void {
    const messages = KWIMCache.getMessageManager()
    const notify = newest ? messages.updateCache({ ...newest, isJustCache: true }) : undefined
    // An empty answer arrives as undefined and clears the message shown.
    this.show(notify as IMNotifyMessage | undefined)
    const { unreadNum, digest } = this
    logger.info({ message: 'notify message(flag_730)', extra: { unreadNum, digest } })
    KWIMCache.changed(this)
  }

  private show(notify?: IMNotifyMessage): void {
    this.message = this.notify = notify
    const { content, extend } = notify?.data ?? {}
    const text = textOf(fieldsOf(extend).displayText) || notify?.content || textOf(content)
    this.digest = notify ? text : lang('还没有未读通知～')
  }
}
