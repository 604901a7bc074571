import { fieldsOf, fromJson, textOf } from '#common/json'
import { isRobot } from '#common/ids'
import type { Backend } from '../backend'
import type { Group } from '../im/groups'

export interface Said {
  sender: string
  text: string
  ts: number
  /** What was sent in place of a text. */
  file?: { name: string; path: string; size: number }
  /** The group's name. */
  group: string
  /** By a robot, or to one. */
  isWithRobot: boolean
}

/** Among the kinds of messages. */
const fileKind = 4

/** In each group. */
const newest = 200

/** What a member can read in his groups, the newest first. */
export function talkIn({ messenger }: Backend, groups: readonly Group[], member: string): Said[] {
  return groups
    .flatMap(({ id, name }) => {
      const chat = messenger.chats.open('groupchat', id, '')
      return messenger.chats.window(chat.id, member, 0, -1, { limit: newest }).map(message => {
        const body = fieldsOf(fromJson(messenger.item(chat, message, member).content))
        const { sender, ts } = message
        const isWithRobot = isRobot(sender) || body.robotBusiness !== undefined
        const { name: title, path, size } = fieldsOf(body.content)
        const file = { name: textOf(title), path: textOf(path), size: Number(size) }
        const said = { sender, ts, group: name, text: textOf(body.content), isWithRobot }
        return message.contentType === fileKind ? { ...said, file } : said
      })
    })
    .toSorted((one, other) => other.ts - one.ts)
}
