import { DigestFilter } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { type AnyMessage, type Digest, KWIMCache } from '#im/cache'
import type { IMRoster } from '#im/cache/rosters/roster'
import type { GrowlRequest } from '#preload/localActionTypes'
import { attempt } from '#common/attempt'
import { winShow } from '#common/mainWindow'
import { leadAway } from '#web/base'
import { useSessionStore } from '#web/base/store/session'
import { mentionsUser, noticeText, noticeTitle } from './noticeText'
import type { Surroundings } from './surroundings'

const settings = vuexBridge.getLogonUserSettings

const showing = '展示新消息通知'

const entryOf = (item: AnyMessage) =>
  item.type === 'todo'
    ? KWIMCache.getDigestManager().getTodoDigest()
    : KWIMCache.getDigestManager().get(item.opposite?.id ?? '')

/** A new to-do is told of even while to-dos are muted. */
const isMuted = (item: AnyMessage) =>
  item.type !== 'todo' && Boolean(item.opposite && 'mute' in item.opposite && item.opposite.mute)

const photoOf = (peer?: object) => (peer && 'photo' in peer ? textOf(peer.photo) : '')

/** Notification accounts have no picture of their own. */
const iconOf = (entry: Digest) =>
  photoOf(entry.from) || photoOf('notify' in entry ? entry.notify?.from : undefined)

/** The user does not want the others in a meeting to read along. */
const isDiscreet = () => useSessionStore().casting && settings().newMsgIgnoreInCasting

/** Tells the user of something new while he works in another window. */
export function createNotices(
  { ask, growl, isMac, isWin, openFriendRequests }: Surroundings,
  isFocused: () => Promise<boolean>,
) {
  async function flashTaskbar() {
    try {
      await ask('win-flashFrame', { flag: true })
    } catch (error) {
      logger.error({ message: '任务栏闪烁失败', extra: { error } })
    }
  }

  function openItem({ id, type }: Digest, item: AnyMessage) {
    const status = 'status' in item ? textOf(item.status || '') : ''
    void winShow()
    void leadAway(() => {
      $eventbus.$emit('switchBtmTab', DigestFilter.ALL, 0)
      $eventbus.$emit('goToMessage', { id, type, stick: true, status })
    })
  }

  async function show(
    notice: Pick<GrowlRequest, 'title' | 'message' | 'icon'>,
    entry: Digest,
    item: AnyMessage,
  ) {
    const { newMsgReminder, isActivePromptTone } = settings()
    const { id, type } = entry
    if (await isFocused()) return
    if (!isMac) void flashTaskbar()
    if (!newMsgReminder || isDiscreet()) return
    growl({
      ...notice,
      // on Windows one notice takes the place of the other, elsewhere that of the same conversation
      tag: isWin ? 'newMessage' : id,
      renotify: true,
      silent: !isActivePromptTone,
      data: { id, type },
      onclick: () => openItem(entry, item),
    })
  }

  /** The texts are those of this moment: until the shell has answered, the conversation may have gone on. */
  function tellOf(item: AnyMessage, isUrgent: boolean) {
    const entry = entryOf(item)
    if (!entry || (isMuted(item) && !mentionsUser(item))) return
    const { isShowMsgDetails } = settings()
    const notice = {
      title: noticeTitle(entry),
      message: noticeText(entry, item, { isShowMsgDetails, isUrgent }),
      icon: iconOf(entry),
    }
    // each would take the place of the one before it
    KWIMCache.paced(`notice of ${entry.id}`, () => void attempt(showing, () => show(notice, entry, item)))
  }

  /** For messages that `app/events/messages.ts` finds worth a notice. Nothing waits for one, nor fails with it. */
  const initNotification = (item: AnyMessage, isUrgent = false) =>
    attempt(showing, () => tellOf(item, isUrgent))

  async function onAskForFriend(roster: IMRoster) {
    logger.info({ message: '监听好友请求', extra: { id: roster.id } })
    if (await isFocused()) return
    const { newMsgReminder, isActivePromptTone } = settings()
    if (!newMsgReminder) return
    growl({
      title: lang('好友申请'),
      // not everybody writes a greeting, and a notice without a text is none
      message: roster.rosterRemark || roster.name,
      icon: roster.getPhotoUrl(),
      tag: 'askForFriend',
      renotify: true,
      silent: !isActivePromptTone,
      onclick() {
        void winShow()
        void leadAway(openFriendRequests)
      },
    })
  }

  return { initNotification, onAskForFriend }
}
