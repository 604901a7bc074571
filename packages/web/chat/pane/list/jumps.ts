import { computed, nextTick, shallowReactive, watch } from 'vue'
import { priorityOfSwitch } from '#common/constants'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'
import { manyUnread } from '../../panels/assistant/summaries'
import type { OpenChat } from '../openChat'
import { type MessagePlace, findAnchorMessageId, isVisibleIn, planSessionAnchor } from './anchors'
import type { ListElements, ListScroll } from './listScroll'
import { type Loaded, type MessageWindow, paging } from './messageWindow'
import { messagesOf } from './repeatedTexts'
import { useWatchedRow } from './watchedRow'

/** Ways through a long conversation: to the first unread message, to a quoted one and back, to the end. */
export function useJumps(
  { id, type }: OpenChat,
  { viewport, body }: ListElements,
  messages: MessageWindow,
  { hasScroll, scrollTo, scrollToEnd }: ListScroll,
) {
  const entry = KWIMCache.getDigestManager().getConversation(id)
  const isPersonal = type === 'chat' || type === 'groupchat'
  const state = shallowReactive({
    /** The version of the message that was jumped to; it is highlighted. */
    sessionBox: 0,
    /** Messages that have come below what the user looks at. */
    unReadNumBtm: 0,
    /** What was unread when the conversation was opened, and the last version read before; -1 is none. */
    befUnread: (isPersonal && entry?.unreadNum) || 0,
    befTagVers: isPersonal && entry ? entry.lastRead() : -1,
    /** The message from which a quoted one was looked up. */
    jumpBackMessageId: '',
    priorityOfSwitch: priorityOfSwitch.NEW_MESSAGE as 1 | 2,
    /** Goes once more to the message that the user looked for, after its part of the conversation could not be had. */
    jumpAgain: undefined as (() => void) | undefined,
  })

  const forgetUnread = () => void Object.assign(state, { befTagVers: -1, befUnread: 0 })
  const unreadRow = useWatchedRow(forgetUnread)
  const originRow = useWatchedRow(() => void (state.jumpBackMessageId = ''))

  function forgetOrigin(): void {
    originRow.release()
    state.jumpBackMessageId = ''
  }

  /** The row of the first item with such a message. */
  function rowOf(
    test: (message: { id: string; sessionVersion: number }) => boolean,
  ): HTMLElement | undefined {
    const position = messages.agList.value.findIndex(item => messagesOf(item).some(test))
    return body.value?.children[position] as HTMLElement | undefined
  }
  const rowOfId = (messageId: string) => rowOf(message => message.id === messageId)
  const firstUnreadRow = () => {
    const first = state.befTagVers + 1
    return messages.reaches(first) ? rowOf(({ sessionVersion }) => sessionVersion >= first) : undefined
  }

  async function anchor(place: MessagePlace): Promise<void> {
    await nextTick()
    const row = rowOfId(findAnchorMessageId(messages.list.value, place))
    scrollTo(row ? row.offsetTop + 1 : 1)
  }

  /** How many jumps wait for their part of the conversation. */
  let underway = 0

  /** Brings the part of the conversation that begins at a version, or offers to try `again`. */
  async function load(version: number, again: () => void): Promise<Loaded> {
    state.jumpAgain = undefined
    const start = Math.max(version - 1, 0)
    underway++
    const loaded = await messages.loadPage({ start, end: start + paging.size })
    underway--
    if (loaded === 'failed') state.jumpAgain = again
    return loaded
  }

  /** The user goes to what is there: an earlier jump, whose part comes late, does not take him away from it. */
  function stay(): void {
    state.jumpAgain = undefined
    if (!underway) return
    messages.dropLoad()
    if (!messages.hasPage()) messages.fillUp()
  }

  /** Shows the message that is asked for, or else the end of the conversation. */
  async function initMessageList(
    place: MessagePlace = {},
    again = () => void initMessageList(place),
  ): Promise<void> {
    const hasRenderedMessage = Boolean(place.messageId && rowOfId(place.messageId))
    const { sessionVersion, shouldLoad } = planSessionAnchor({ ...place, hasRenderedMessage })
    if (!shouldLoad) stay()
    const loaded = shouldLoad ? await load(sessionVersion, again) : 'shown'
    if (sessionVersion && loaded === 'shown') {
      state.sessionBox = sessionVersion
      return anchor(place)
    }
    if (loaded === 'gone') Toast(lang('该消息所在的会话已失效或消息已被删除，无法跳转查看'))
    if (!messages.hasPage()) messages.fillUp()
  }

  /** The top button. */
  async function jumpTop(): Promise<void> {
    const { befTagVers } = state
    if (!state.befUnread || befTagVers < 0) return
    const row = firstUnreadRow()
    if (row) {
      stay()
      scrollTo(row.offsetTop)
    } else if ((await load(befTagVers, () => void jumpTop())) === 'shown') {
      await anchor({ sessionVersion: befTagVers })
      // what was read last may fill the pane
      const first = firstUnreadRow()
      if (first && !isVisibleIn(viewport.value, first)) scrollTo(first.offsetTop)
    } else if (messages.isForgotten(befTagVers)) scrollTo(0)
    else return
    forgetUnread()
  }

  async function scrollToLatestMessage(): Promise<void> {
    stay()
    Object.assign(state, { sessionBox: 0, unReadNumBtm: 0 })
    await messages.showNewest()
    await nextTick()
    scrollToEnd()
  }

  /** To a quoted message. */
  async function jump(version: number, place: { goBack?: boolean; messageId: string }): Promise<void> {
    await initMessageList({ sessionVersion: version }, () => void jump(version, place))
    if (!place.goBack) return
    observeJumpBack(place.messageId)
    watchRows()
  }

  function observeJumpBack(messageId: string, element?: unknown): void {
    if (!messageId || messageId === state.jumpBackMessageId) return
    forgetOrigin()
    const row = element instanceof Element ? element : undefined
    if (isVisibleIn(viewport.value, row)) return
    state.jumpBackMessageId = messageId
    if (row) originRow.watch(row)
  }

  /** Back to where a quoted message was looked up. */
  async function jumpToMessage(): Promise<void> {
    const messageId = state.jumpBackMessageId
    if (rowOfId(messageId)) stay()
    else {
      const [stored] = (await KWIMCache.database.message.getMessageByIds({ ids: [messageId] })) ?? []
      if (!stored || (await load(stored.sessionVersion, () => void jumpToMessage())) !== 'shown') return
      state.sessionBox = messages.bottomEnd.value ? 0 : stored.sessionVersion
    }
    await nextTick()
    const row = rowOfId(messageId)
    if (row) scrollTo(row.offsetTop)
  }

  /** Looks for the rows to watch among those that are drawn now. */
  function watchRows(): void {
    if (state.befUnread >= manyUnread && !unreadRow.isWatching()) {
      const row = firstUnreadRow()
      if (row) unreadRow.watch(row)
    }
    if (state.jumpBackMessageId && !originRow.isWatching()) {
      const row = rowOfId(state.jumpBackMessageId)
      if (row) originRow.watch(row)
    }
  }

  const isAway = () => hasScroll.value || !messages.bottomEnd.value
  /** How far the conversation had come when the user left its end. */
  let leftAt = 0
  watch(isAway, () => (leftAt = entry?.sessionVersion ?? 0))

  const hasNewBelow = computed(() => state.unReadNumBtm > 0 && hasScroll.value)
  const showSwitchIcon = computed(() => hasNewBelow.value && Boolean(state.jumpBackMessageId))
  const isBackFirst = computed(
    () =>
      Boolean(state.jumpBackMessageId) &&
      (!hasNewBelow.value || state.priorityOfSwitch === priorityOfSwitch.ORIGIN),
  )

  return {
    state,
    hasNewBelow,
    showSwitchIcon,
    isBackFirst,
    initMessageList,
    jumpTop,
    forgetOrigin,
    scrollToLatestMessage,
    watchRows,
    hasManyUnread: computed(() => state.befUnread >= manyUnread),

    /** The button at the bottom. */
    async jumpTo(): Promise<void> {
      if (isBackFirst.value) return jumpToMessage()
      forgetOrigin()
      await scrollToLatestMessage()
    },

    jump,

    onObserveJumpBackMessageDom(messageId: string, element?: unknown): void {
      stay()
      observeJumpBack(messageId, element)
    },

    setUnReadNumBtm(conversationId: string, received: boolean, repeated?: boolean): void {
      if (conversationId === id && received && !repeated && isAway()) state.unReadNumBtm++
    },

    /** Nobody tells one by one of the messages that came while there was no connection. */
    countMissed(): void {
      if (entry && isAway()) state.unReadNumBtm = Math.max(state.unReadNumBtm, entry.sessionVersion - leftAt)
    },

    /** The user has come to the end by himself. */
    onEnd: () => void Object.assign(state, { sessionBox: 0, unReadNumBtm: 0 }),
  }
}

export type Jumps = ReturnType<typeof useJumps>
