import { textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { extendTypeOf } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, getImageTextPlainText, isText } from '#im/client'
import { readPicture } from '#web/shared/pictures/pictureRecord'

/** What the task page is told of the messages that become a task. */
export interface TaskData {
  desc: string[]
  lang?: string
  image: string[]
  /** The name of the conversation. */
  from: string
  /** The group of a project. */
  applyId: string
  /** 0: a person, 1: a group, 2: a public account. */
  fromType: 0 | 1 | 2
  file: []
}

const sourceTypes = { chat: 0, groupchat: 1, pubaccount: 2 } as const

function sourceOf({ type = 'chat', opposite, fromRoster }: IMMessage) {
  const isProject = opposite instanceof IMGroup && opposite.isProjectGroup()
  return {
    from: opposite?.name || fromRoster?.name || '',
    applyId: isProject ? opposite.id : '',
    fromType: sourceTypes[type],
  }
}

/** Words or a picture; nothing for whatever else a message is. */
function partOf(message: IMMessage): Partial<Pick<TaskData, 'desc' | 'image'>> | undefined {
  const { data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.IMAGE) return { image: [readPicture(data.content).path] }
  const kind = extendTypeOf(message)
  if (!isText(data.contentType) || (kind && kind !== 'imageTextMessage')) return
  return { desc: [getImageTextPlainText(data) ?? textOf(data.content)] }
}

/** Nothing when one of the messages cannot become a part of a task. */
export function taskDataOf(messages: readonly IMMessage[]): TaskData | undefined {
  const parts = messages.map(partOf)
  const [first] = messages
  if (!first || parts.includes(undefined)) return
  return {
    desc: parts.flatMap(part => part?.desc ?? []),
    lang: vuexBridge.getLanguage().alias,
    image: parts.flatMap(part => part?.image ?? []),
    ...sourceOf(first),
    file: [],
  }
}
