import { shallowReactive } from 'vue'
import { lang } from '#common/language'
import type { CategoryKey, NamedValue, SearchCategory, SearchResults } from '../types'

/** How many hits the tab with all results shows of a category, and a page of the category's own. */
export const previewSize = 3
export const pageSize = 10

interface Looks {
  title: string
  /** Texts and values of the choices where to look. */
  tabs?: [name: string, value: number][]
}

const looks: Record<CategoryKey, Looks> = {
  recentContacts: { title: '最常使用' },
  friends: { title: '好友' },
  contacts: { title: '联系人' },
  assistant: { title: 'AI 智能体' },
  outerMember: { title: '外部联系人' },
  robot: { title: '机器人' },
  g_apps: { title: '应用' },
  group: { title: '群组' },
  message: { title: '消息' },
  schedule: { title: '日程' },
  documents: {
    title: '文档',
    tabs: [
      ['全部', 0],
      ['企业文档', 1],
      ['内部群文档', 2],
      ['项目文档', 4],
      ['我的文档', 3],
    ],
  },
  subscriptions: { title: '订阅号' },
  pendingNotice: {
    title: '待办通知',
    tabs: [
      ['全部', 0],
      ['待处理', 2],
      ['已处理', 1],
    ],
  },
  workNotice: {
    title: '工作通知',
    tabs: [
      ['全部', 0],
      ['未读', 2],
      ['已读', 1],
    ],
  },
  JIRA: { title: 'JIRA' },
  dept: { title: '组织架构' },
}

/** What opens the hits of each category. */
export type OpenHit = { [Key in CategoryKey]: SearchCategory<Key>['onclick'] }

/** Nothing found yet, and everything still to come. */
const unsearched = () => ({
  status: 0,
  isShow: true,
  isExpand: true,
  isLoading: true,
  isSlow: false,
  hasFailed: false,
  data: [],
  count: previewSize,
  noMore: false,
  allData: [],
  allPage: 1,
  allCount: pageSize,
  allNoMore: false,
  totalData: [],
  isExpandedByOppositeId: false,
})

/** Fresh records of all categories. `repeated` looks again after a choice where to look. */
export function newCategories(
  open: OpenHit,
  repeated: Partial<Record<CategoryKey, () => void>>,
  hasAssistants: boolean,
): SearchResults {
  const keys = (Object.keys(looks) as CategoryKey[]).filter(key => hasAssistants || key !== 'assistant')
  const records = keys.map(type => {
    const { title, tabs } = looks[type]
    const record = {
      type,
      name: type === 'JIRA' ? title : lang(title),
      tabList: tabs?.map(([name, value]): NamedValue => ({ name: lang(name), value })),
      ...unsearched(),
      getDataFun: repeated[type],
      onclick: open[type],
    }
    return [type, shallowReactive(record)]
  })
  return Object.fromEntries(records) as SearchResults
}
