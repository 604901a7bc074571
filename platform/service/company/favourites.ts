import { favType } from '#common/constants'
import { fieldsOf, fromJson, readFields, textOf } from '#common/json'
import type { Chat, StoredMessage } from '../im/chats'
import type { Messaging } from '../im/index'
import type { Records } from '../personal/records'
import { members } from './people'

const owner = '1001'
const nameOf = (id: string) => members.find(([member]) => String(member) === id)?.[1] ?? ''
const idOf = (name: string) => String(members.find(member => member[1] === name)?.[0])

/** What 张三 has kept, by the group or colleague: how the message begins, or what the file is called. */
const kept: Record<string, string[]> = {
  星河科技全员群: ['内推季开始了', '安全提醒', '下周起一楼餐厅'],
  产品研发部: ['评审结论', '周活跃趋势.png', '弱网重发'],
  '2.0 版本发布': ['消息漫游接口.md', '灰度期间', '客户通知由市场部发'],
  市场与产品例会: ['反馈两个客户的声音', '客户沙龙报名'],
  周五羽毛球: ['发球.mp4'],
  李四: ['施宇航'],
  赵六: ['用例说明.wav'],
  陈思琪: ['星河大厦', '访谈提纲.docx'],
}
/** With samples there is something to scroll and to search: all that was said in a busy group. */
const everything = { 产品研发部: [''] }

/** Messages that he has ticked and kept as one: so many, from the one that says this. */
const ticked = { colleague: '李四', first: '行，我准备两页', count: 3 }

const savedMessage = 170
/** These show themselves. */
const wordless: number[] = [favType.picture, favType.voice]
/** As what a message is kept: by the number of its content, and for texts by the record that comes along. */
const contentKinds: Record<number, number> = {
  4: favType.file,
  8: favType.picture,
  10: favType.video,
  64: favType.voice,
  128: favType.position,
}
const cardKinds: Record<string, number> = { urlMessage: favType.link, cardMessage: favType.carte }

function read({ contentType, content: stored, ts }: StoredMessage) {
  const body = fieldsOf(fromJson(stored))
  const { name, address } = fieldsOf(body.content)
  const kind = contentKinds[contentType] ?? cardKinds[textOf(readFields(body.extend).extend_type)]
  return {
    kind: kind ?? favType.text,
    line: textOf(name) || textOf(address) || textOf(body.content),
    data: { ...body, atuser: [], contentType, dateline: ts },
  }
}

/** Fills the favourites of one member with messages of his conversations. */
export function seedFavourites(records: Records, { messenger }: Messaging, samples: boolean): void {
  const { chats, groups, addresses } = messenger
  const groupIds = new Map(groups.of(owner).map(group => [group.name, group.id]))
  function open(name: string) {
    const group = groupIds.get(name)
    const chat = group ? chats.open('groupchat', group, '') : chats.open('chat', idOf(name), owner)
    return { chat, messages: chats.window(chat.id, owner, 0, -1, { limit: 1000 }).toReversed() }
  }
  const keep = (chat: Chat, by: string, kind: number, content: string, data: object) => ({
    objType: savedMessage,
    favType: String(kind),
    favMid: by,
    favName: nameOf(by),
    favAvatar: '',
    memberId: owner,
    content: wordless.includes(kind) ? '' : content,
    extra: JSON.stringify({
      chatId: chats.peerOf(chat, owner),
      chatType: chat.type,
      content: JSON.stringify(data),
    }),
  })

  const single = Object.entries({ ...kept, ...(samples && everything) }).flatMap(([name, beginnings]) => {
    const { chat, messages } = open(name)
    return messages.flatMap(message => {
      const { kind, line, data } = read(message)
      if (!beginnings.some(beginning => line.startsWith(beginning))) return []
      return { ...keep(chat, message.sender, kind, line, data), objId: message.id, ts: message.ts }
    })
  })

  const { chat, messages } = open(ticked.colleague)
  const start = messages.findIndex(message => read(message).line === ticked.first)
  const parts = messages.slice(start, start + ticked.count)
  const lines = parts.map(part => {
    const { kind, line } = read(part)
    return `${nameOf(part.sender)}:${kind === favType.file ? '[文件] ' : ''}${line}\n`
  })
  const content = lines.join('')
  const record = {
    title: `${nameOf(owner)}和${ticked.colleague}的聊天记录`,
    content,
    messages: parts.map(({ id, sender, contentType, content: body, ts }) => ({
      id,
      type: chat.type,
      from: addresses.user(sender),
      to: addresses.user(chats.peerOf(chat, sender)),
      contentType,
      content: body,
      dateline: ts,
    })),
  }
  const merged = {
    ...keep(chat, owner, favType.merge, content, record),
    objId: 'sample-record',
    ts: parts.at(-1)!.ts,
  }

  for (const favourite of [...single, merged].toSorted((one, other) => one.ts - other.ts))
    records.add(Number(owner), 'favorite', favourite)
}
