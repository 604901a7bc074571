/*
 * Puts the tabs of the search results in order as pairs of value and Chinese name, then turns each
 * pair into a record whose name goes through `lang` at the time of the call.
 */
import { lang } from '#common/language'
import type { ResultTab } from '../types'

export interface ResultTabRecord {
  name: string
  value: ResultTab
}

type Entry = [value: ResultTab, name: string]

const apps: Entry = ['g_apps', '应用']
const agents: Entry = ['assistant', 'AI 智能体']
const people: Entry[] = [
  ['outerMember', '外部联系人'],
  ['robot', '机器人'],
]

/** The tabs in their order; where agents have a place of their own, applications stand behind people. */
export function resultTabs({ hasAgents, hasTracker }: { hasAgents: boolean; hasTracker: boolean }) {
  // With agents the middle runs contacts, assistant, outerMember, robot, g_apps, group; without
  // them contacts, g_apps, outerMember, robot, group, and there is no assistant tab.
  const entries: Entry[] = [
    ['all', '全部'],
    ['friends', '好友'],
    ['contacts', '联系人'],
    ...(hasAgents ? [agents, ...people, apps] : [apps, ...people]),
    ['group', '群组'],
    ['message', '消息'],
    ['schedule', '日程'],
    ['documents', '文档'],
    ['subscriptions', '订阅号'],
    ['pendingNotice', '待办通知'],
    ['workNotice', '工作通知'],
    ['dept', '组织架构'],
  ]
  if (hasTracker) entries.push(['JIRA', 'Jira'])
  return entries.map(([value, name]): ResultTabRecord => ({ name: lang(name), value }))
}
