/*
 * Fills one group with samples of the kinds that the neighbouring modules describe. The order
 * matters: the group is opened first because the relay needs its id, and the files are stored next
 * because addresses and bodies are made from their ids. The samples are then gathered into one
 * list, doubled so that each appears from its sender and from `me`, and appended with rising
 * times. Last, they are marked as read for the chat's readers.
 */
import type { Messaging } from '../../im/index'
import { relayBody } from '../../im/relays'
import { openGroup } from '../conversations'
import { paper } from '../papers'
import { robot, spaces } from '../people'
import { digitalStaff } from '../robots'
import { drawChart } from '../picture'
import { robotCards, universalCards } from './cards'
import { contents, extendedTexts } from './others'
import type { Pictures } from './views'
import { drawVoice } from './voice'

const [me, colleague] = ['1001', '2001']
/**
 * In milliseconds, like `now` and the times of the messages.
 */
const day = 86_400_000
const supply = { version: 2 }

interface Sample {
  sender: string
  contentType: number
  body: object
}

/**
 * Stores the files in the name of `me` and returns what the store gives for each, which then
 * serves as the id in addresses and bodies.
 */
function storeFiles({ files }: Messaging) {
  const store = (name: string, type: string, data: Buffer) =>
    files.store({ name, type, data, thumbnail: null }, me)
  return {
    picture: store('趋势.png', 'image/png', drawChart([12, 18, 22, 25, 27, 31, 34]).data),
    voice: store('语音.wav', 'audio/wav', drawVoice()),
    file: files.store(paper('发布计划.md'), me),
    document: files.store(paper('需求说明.docx'), me),
  }
}

/** A group with one message of each kind, received and own: to look at, and for tests of what draws them. */
export function seedSamples(messaging: Messaging, url: string, now: number): void {
  const { chats, addresses } = messaging.messenger
  const staff = digitalStaff.map(({ memberId }) => memberId)
  const members = ['张三', '李四', '王五', ...staff]
  const group = openGroup(messaging, { name: '消息样例', members, space: spaces[0]?.id, robots: 3 }, now)
  const stored = storeFiles(messaging)
  const pictures: Pictures = {
    icon: name => `${url}/static/icons/${name}.svg`,
    picture: `${url}/static/files/${stored.picture}`,
    page: `${url}/static/apps/report`,
  }
  // The samples lie 20 days back and are one second apart, so the whole list spans little more
  // than three minutes.
  const begin = now - 20 * day
  const { record, bodies } = contents(stored, pictures)

  // Takes sender and type first, so that the result can be handed to `map`. `extend` is encoded
  // here and again with the whole body on appending: it arrives as a string inside the content.
  const text =
    (sender: string, contentType: number) =>
    (sample: { text: string; extend: object }): Sample => ({
      sender,
      contentType,
      body: { content: sample.text, extend: JSON.stringify(sample.extend) },
    })
  // The parts carry bare member ids until here, where `addresses.user` turns them into addresses;
  // their times are a minute apart.
  const merged = {
    title: '张三和李四的聊天记录',
    content: '张三: 发布计划定了吗？\n李四: [图片]\n张三: [文件] 发布计划.md\n',
    messages: record.map((part, index) => ({
      ...part,
      from: addresses.user(part.from),
      dateline: begin + index * 60_000,
    })),
  }
  const rows = [
    ['2003', '赵六'],
    ['2005', '孙雨桐 带一位朋友'],
  ] as const
  // Stored before the list is built, since `relayBody` makes the message from the stored relay.
  const relay = messaging.relays.store(
    {
      groupId: group.id,
      solitaireId: 'sample',
      creator: addresses.node(colleague),
      title: '#接龙 周五晚羽毛球，老地方',
      example: '',
      description: '',
      solitaireList: rows.map(([member, content]) => ({
        id: member,
        content,
        creator: addresses.node(member),
      })),
    },
    now,
  )
  const received: Sample[] = [
    ...universalCards(pictures, `u${me}`).map(text(robot.id, 18)),
    ...robotCards(pictures).map(text(robot.id, 2)),
    ...extendedTexts(pictures, stored.file).map(text(colleague, 2)),
    { sender: colleague, contentType: 2, body: relayBody(relay) },
    ...bodies.map(([contentType, body]) => ({ sender: colleague, contentType, body })),
    { sender: colleague, contentType: 15, body: merged },
  ]
  // Each sample is followed by its own copy, so odd numbers in `sample-kind-…` are received and
  // even ones are from `me`. A sample inserted above shifts the ids of those after it.
  const samples = received.flatMap(sample => [sample, { ...sample, sender: me }])

  const chat = chats.open('groupchat', group.id, '')
  for (const [index, { sender, contentType, body }] of samples.entries()) {
    // `supply` is spread last and goes into every content, whatever the body holds.
    chats.append(chat, {
      id: `sample-kind-${index + 1}`,
      sender,
      contentType,
      content: JSON.stringify({ ...body, supply }),
      ts: begin + index * 1_000,
    })
  }
  // 94 samples, doubled, make 188 at present; the number follows the lists by itself.
  for (const member of chats.readersOf(chat.id)) chats.read(chat, member, samples.length)
}
