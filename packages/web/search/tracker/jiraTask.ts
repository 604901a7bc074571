/*
 * Drafts a tracker issue from selected chat messages and hands it to the tracker's page over the
 * event bus. The table of kinds decides both which content types can be described and how.
 * Messages of other types are left out of the text but still travel along as plain records. If
 * nothing is selected, or nothing can be described, a toast appears and no page opens.
 */
import { formatTimestamp } from '#common/dateText'
import { $eventbus } from '#common/eventbus'
import { copyOf, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { compareDescBy } from '#common/text'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast } from '#web/base'

const { TEXT, UNIVERSAL, IMAGE, SMALLVIDEO } = MESSAGE_CONTENT_TYPE

/**
 * An image's description puts this path between exclamation marks, Jira's markup for an embedded
 * picture.
 */
const path = ({ data }: IMMessage) => textOf(fieldsOf(data.content).path)
const words = ({ data }: IMMessage) => textOf(data.content)

/** What the description says of a message, and what the title does. */
const kinds: Record<number, { body: (message: IMMessage) => string; title: (message: IMMessage) => string }> =
  {
    [TEXT]: { body: words, title: words },
    [UNIVERSAL]: { body: words, title: words },
    [IMAGE]: { body: message => `!${path(message)}!`, title: () => '图片' },
    [SMALLVIDEO]: { body: path, title: () => '视频' },
  }
const kindOf = ({ data }: IMMessage) => kinds[Number(data.contentType)]

/**
 * The sender falls back to `from` only when `fromRoster` is missing, not when it merely lacks a
 * name.
 */
const senderOf = ({ fromRoster, from }: IMMessage) => (fromRoster ?? from)?.name ?? ''
const sourceOf = ({ from }: IMMessage) => from?.name ?? ''

/** Cached messages refer to conversations and to each other; the tracker's page gets records. */
const plain = (message: IMMessage) => ({
  id: message.id,
  type: message.type,
  dateline: message.dateline,
  sessionVersion: message.sessionVersion,
  from: { id: message.from?.id, name: sourceOf(message) },
  fromRoster: { id: (message.fromRoster ?? message.from)?.id, name: senderOf(message) },
  data: copyOf(message.data),
})

/** Opens the tracker's own page beside the chat. */
export const openJiraApp = (param: object): void =>
  void $eventbus.$emit('openLightApp', { sourceId: 'jira-app', param, openType: 'slide' })

/** Begins an issue of the tracker with what was said in a chat. */
export function messagesToJiraTask({ messages }: { messages: readonly object[] }): void {
  if (!messages.length) return void Toast(lang('请选择要转的消息'))
  // Oldest first, in a copy; the caller's array keeps its order.
  const selected = (messages as readonly IMMessage[]).toSorted(compareDescBy('dateline')).toReversed()
  // `kindOf` gives undefined for types outside the table, which drops them. Of a text, an
  // unsupported message and an image, two are kept and counted, while `data` and `selectedMsgIds`
  // carry all three.
  const kept = selected.filter(kindOf)
  const [first, last] = [selected[0]!, kept.at(-1)]
  if (!last) return void Toast(lang('只支持文字或者图片转任务'))

  const lines = kept.map(
    message =>
      `- ${senderOf(message)}（${formatTimestamp(message.dateline)}）：${kindOf(message)!.body(message)}`,
  )
  const data = selected.map(plain)
  openJiraApp({
    summary:
      kept.length === 1
        ? `${senderOf(last)}：${kindOf(last)!.title(last)}`
        : `来自：《${sourceOf(first)}》的 ${kept.length}条消息转 JIRA 任务`,
    description: [`消息摘要来自：《${sourceOf(last)}》`, ...lines].join('\n\n'),
    chatName: sourceOf(first),
    $uba: { type: 'transfer', data: { selectedMsgIds: selected.map(({ id }) => id), data } },
    data,
  })
}
