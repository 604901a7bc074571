/*
 * Fills a new company with groups, accounts and a few weeks of talk. `seedGroups` has to run
 * before `seedConversations`, which finds the groups in the store by their names and writes the
 * talks into them. Times are counted back from the `now` that is handed in, so the samples look
 * recent whenever they are made. People are written by name in the tables and turned into ids on
 * the way to the store.
 */
import type { Messaging } from '../im/index'
import type { Chat } from '../im/chats'
import type { Group, GroupSettings } from '../im/groups'
import { greetingOf } from '../answers/assistants'
import { news } from './news'
import { members, partnerMembers, spaces } from './people'
import { robotPool, talkingRobots } from './robots'
import { chatTalk } from './talk/chats'
import { groupTalk } from './talk/groups'
import { bodyOf } from './talk/body'
import { type Line, readTalk } from './talk/read'

const idOf = new Map(members.map(([id, name]) => [name, String(id)]))
/**
 * What is no member's name comes back unchanged, so lists may mix names with ids, as the partner's
 * members and `everybody` do.
 */
const id = (name: string) => idOf.get(name) ?? name
const everybody = members.map(([member]) => String(member))
const day = 86_400_000

/** A label that the company gives to groups, and the category that shows them. */
export const keyAccounts = { id: '31', categoryCode: 'vip', labelName: '重点客户' }

export interface SampleGroup {
  name: string
  /** Tells the kind, for groups that are none of one company's own. */
  id?: string
  /** The owner first. */
  members: string[]
  space?: number
  isPublic?: boolean
  /** How many of the company's. */
  robots?: number
  /** With those that the assistant's page speaks for. */
  talks?: boolean
  label?: string
  admins?: string[]
  settings?: (now: number) => GroupSettings
}

/** Robots that stand in their groups and may not be used. */
const switchedOff = ['值班提醒', '数据助手']

const groups: SampleGroup[] = [
  { name: '星河科技全员群', members: ['朱建国', ...everybody], space: spaces[0]?.id },
  {
    name: '产品研发部',
    members: ['钱思远', ...members.filter(member => member[4] === 1).map(member => member[1])],
    space: spaces[0]?.id,
    robots: 1,
    talks: true,
  },
  {
    name: '2.0 版本发布',
    members: ['张三', '李四', '王五', '赵六', '钱思远', '孙雨桐', '周子墨', '郑浩然', '冯晓晨'],
  },
  {
    name: '市场与产品例会',
    members: ['陈思琪', '张三', '钱思远', '卫若曦', '蒋俊杰', '韩博文'],
    label: keyAccounts.id,
  },
  { name: '周五羽毛球', members: ['冯晓晨', '张三', '李四', '蒋俊杰', '尤嘉豪', '何志强'], isPublic: true },
  { name: '蓝海联合项目组', members: ['钱思远', ...partnerMembers.map(String)], space: spaces[1]?.id },
  {
    name: '体验改进小组',
    members: ['李四', '张三', '王五', '孙雨桐', '赵六'],
    admins: ['张三'],
    space: spaces[0]?.id,
    // A function, because its times hang on the moment of seeding: the current announcement is two
    // days old, the past one sixteen.
    settings: now => ({
      announcement: {
        announceId: 'sample-2',
        content:
          '本周三 15:00 走查登录页和会话列表，请提前把问题记到清单里。\n清单：https://xinghe.example/ux?week=12&team=core',
        creator: id('李四'),
        ts: now - 2 * day,
        showTop: true,
      },
      pastAnnouncements: [
        {
          announceId: 'sample-1',
          content: '小组每两周走查一次，欢迎旁听。',
          creator: id('李四'),
          ts: now - 16 * day,
          showTop: false,
        },
      ],
      cards: [
        {
          id: 'closed',
          title: '本月关闭的体验问题',
          icon: 'trophy',
          ranking: { 王五: 9, 孙雨桐: 12, 赵六: 9, 张三: 4 },
          created: now - day,
        },
      ],
    }),
  },
  {
    name: '星河蓝海协作群',
    id: `cooperation~${spaces[0]?.id}~5101`,
    members: ['张三', '李四', '钱思远', '陈思琪'],
    space: spaces[0]?.id,
  },
  {
    name: '数据看板项目',
    id: `sgroup_${spaces[0]?.id}_project_5102`,
    members: ['张三', '李四', '吴佳怡'],
    space: spaces[0]?.id,
  },
]

/**
 * The account with this id must stay first in `accounts`, since the greeting written under this id
 * is made from the first entry.
 */
export const assistantId = 'ipa_8001'

const accounts = [
  { id: assistantId, name: '小星助理', description: '报销、请假、会议室的事', model: 1 },
  { id: 'ipa_8002', name: '需求分析助手', description: '整理访谈、拆分用户故事', model: 1 },
  { id: 'ipa_8003', name: '差旅报销助手', description: '差旅标准、报销流程的事', model: 1 },
  { id: 'claw_9001', name: '资料整理机器人', description: '整理会议资料和客户材料', model: 1 },
  { id: 'xinghe_daily', name: '星河早报', description: '公司新闻与行业动态', model: 0 },
]

/**
 * Creates one group and then what needs its id: administrators and robots. Names become ids here,
 * and the first of them is taken as the owner. The group is dated sixty days back, well before the
 * talk that is put into it.
 */
export function openGroup({ messenger, groupRobots }: Messaging, sample: SampleGroup, now: number): Group {
  const { id: ownId, name, members: names, space, isPublic, robots = 0, label, admins = [] } = sample
  const [owner = '', ...others] = names.map(id)
  // The sample's own settings are spread last, so they win over `public` and `label` if they name
  // them too.
  const settings = { public: isPublic, label, ...sample.settings?.(now) }
  const created = now - 60 * day
  const group = messenger.groups.create({ id: ownId, name, owner, members: others, space, settings, created })
  for (const admin of admins) messenger.groups.setAffiliation(group.id, id(admin), 'admin')
  // `robots` takes that many from the head of the pool, so 1 gives the first of them; the talking
  // ones follow when the sample asks for them.
  const placed = [...robotPool.slice(0, robots), ...(sample.talks ? talkingRobots : [])]
  // Robots named in `switchedOff` are placed as well, but with false as the last argument.
  placed.forEach(robot => groupRobots.place(group.id, robot, !switchedOff.includes(robot.name)))
  return group
}

/** Groups and accounts, which stand also where nobody has written yet. */
export function seedGroups(messaging: Messaging, url: string, now: number): void {
  for (const { id: account, name, description, model } of accounts) {
    // those that answer look like it; the others have the client's own picture
    const photo = model ? `${url}/static/tiles/robot-6.svg` : ''
    messaging.messenger.database
      .prepare('INSERT INTO account (id, name, photo, description, model) VALUES (?, ?, ?, ?, ?)')
      .run(account, name, photo, description, model)
  }
  for (const group of groups) openGroup(messaging, group, now)
}

const unreadFor = 3_600_000

/** Writes a few weeks of conversation. What was said within the last hour is still unread. */
export function seedConversations(messaging: Messaging, url: string, now: number): void {
  const { chats, groups: store } = messaging.messenger
  const write = (chat: Chat, lines: Line[]) => {
    // Stays 0 when the whole talk is younger than an hour, which leaves it unread from its first
    // line.
    let read = 0
    for (const [index, line] of lines.entries()) {
      const { contentType, body } = bodyOf(messaging.files, line, id(line.speaker), url)
      const content = JSON.stringify({ ...body, supply: { version: 2 } })
      // Made from the conversation and the line's place, counted from 1, so that ids differ within
      // a talk and between talks.
      const packetId = `sample-${chat.id}-${index + 1}`
      const { version } = chats.append(chat, {
        id: packetId,
        sender: id(line.speaker),
        contentType,
        content,
        ts: line.ts,
      })
      // The last line older than an hour sets the mark. At 00:10 a line of 22:50 is read and one
      // of 23:40 is not; one exactly an hour old is still unread. Lines must therefore come in
      // order of time.
      if (line.ts < now - unreadFor) read = version
    }
    // All readers get the same mark, those who wrote the unread lines included.
    for (const member of chats.readersOf(chat.id)) chats.read(chat, member, read)
  }

  // Only groups of member 1001 can be found by name; for another, the name itself would be passed
  // as the id.
  const groupIds = new Map(store.of('1001').map(group => [group.name, group.id]))
  for (const { group = '', text } of groupTalk) {
    write(chats.open('groupchat', groupIds.get(group) ?? group, ''), readTalk(text, now))
  }
  for (const { pair: [one, other] = ['', ''], text } of chatTalk) {
    write(chats.open('chat', id(one), id(other)), readTalk(text, now))
  }
  // An account talks with each member separately, so news and greeting are written once for
  // everyone.
  for (const member of everybody) {
    const chat = chats.open('pubaccount', 'xinghe_daily', member)
    for (const { code, daysAgo, cover, title, digest } of news) {
      const thumbId = `${url}/static/covers/${cover}.svg`
      const content = { title, digest, thumbId, contentSourceUrl: `${url}/static/apps/${code}` }
      // The id tells articles apart by their age in days, so no two of them may share a `daysAgo`.
      chats.append(chat, {
        id: `sample-${chat.id}-${daysAgo}`,
        sender: 'xinghe_daily',
        contentType: 16,
        content: JSON.stringify({ content }),
        ts: now - daysAgo * day,
      })
    }
    // The conversation is new and its versions count the messages, so the number of articles is
    // the version of the last one, and nothing here is left unread.
    chats.read(chat, member, news.length)

    const assistant = chats.open('pubaccount', assistantId, member)
    chats.append(assistant, {
      id: `sample-${assistant.id}-1`,
      sender: assistantId,
      contentType: 2,
      content: JSON.stringify({ content: greetingOf(accounts[0]!) }),
      ts: now - 20 * day,
    })
    chats.read(assistant, member, 1)
  }
}
