import { shallowRef } from 'vue'
import { IMTodo } from '#im/cache/todos/todo'
import { type OpenHit, newCategories, pageSize, previewSize } from '../engine/categories'
import type { CategoryHits, CategoryKey, MessageHit, SearchEngine, SearchHit, Trigger } from '../types'

/**
 * Months count from 0, so this is 21 December 2026, 04:00 UTC, which is noon at UTC+8. Messages
 * and notices take these milliseconds; schedules and documents take the seconds below.
 */
const noon = Date.UTC(2026, 11, 21, 4)
const seconds = noon / 1000

/**
 * The partner decides the type: 1002 makes a chat, anyone else a group chat. `id` must be a number
 * in text form, since `sessionVersion` is computed from it.
 */
const message = (id: string, showContent: string, oppositeId = '1002'): MessageHit => ({
  id,
  type: oppositeId === '1002' ? 'chat' : 'groupchat',
  content: JSON.stringify({ content: showContent }),
  contentType: 2,
  oppositeId,
  matchText: showContent,
  ts: noon,
  dateline: noon,
  sessionVersion: Number(id),
  sender: '1002',
  senderId: '1002',
  packetId: id,
  mucid: '',
  receiver: '1001',
  read: 1,
  revoker: '',
  sendState: '',
  isLargeText: 0,
  largeTextContent: '',
  largeTextUrl: '',
  visibles: '',
  isVisible: '',
  atMe: 0,
  showContent,
  isMasked: false,
})

/**
 * `items` must not be empty, and the newest message goes first: the type, `sortId` and
 * `sessionVersion` are taken from it. `total` may exceed the items given, as with g1, which holds
 * two messages but counts 12.
 */
const messagesOf = (oppositeId: string, items: MessageHit[], total = items.length) => ({
  key: oppositeId,
  oppositeId,
  type: items[0]!.type,
  items,
  total,
  isCounted: true,
  ts: noon,
  sortId: items[0]!.id,
  dateline: noon,
  sessionVersion: items[0]!.sessionVersion,
})

/**
 * Numbers start at 1, not 0: five groups become g1 to g5, of which 4 and 5 are the ones found by a
 * member.
 */
const rows = <Row>(length: number, row: (number: number) => Row) =>
  Array.from({ length }, (_, index) => row(index + 1))

/** Something in every category, found by "计划": one hit here, more than a page there. */
export const sampleHits = (): { [Key in CategoryKey]: CategoryHits[Key][] } => ({
  recentContacts: [{ id: '1002', name: '李计划' }],
  friends: [{ id: '1003', name: '王计划', photo: '' }],
  contacts: rows(12, number => ({
    memberId: String(1100 + number),
    name: `计划员${number}`,
    orgName: '示例公司',
    deptName: '计划部',
    extendName: '专员',
  })),
  assistant: [
    {
      id: '7#1',
      tenantId: '7',
      staffId: '1',
      name: '计划助手',
      avatar: '',
      isPermission: 1,
      responsibility: '',
    },
  ],
  outerMember: [{ memberId: '2001', userName: '赵计划', dutyName: '顾问' }],
  robot: [{ name: '计划播报', robotUserId: 'robot_1', itemType: 'robot' }],
  g_apps: [{ serviceCode: 'plan', name: '计划管理', serviceName: '计划管理', tqeId: '1' }],
  group: rows(5, number => ({
    id: `g${number}`,
    name: `计划<${number}>组`,
    numberOfMembers: 3,
    superFlag: 0,
    members: [],
    searchType: number > 3 ? 'containMember' : 'matchName',
    containMemberName: number > 3 ? '李计划' : undefined,
    loadDB: true as const,
    lastMessageDateline: 0,
  })),
  message: [
    messagesOf('1002', [message('9', '计划<b>已定</b>，if a<b then c')]),
    messagesOf('g1', [message('8', '本周计划', 'g1'), message('7', '上周计划', 'g1')], 12),
  ],
  schedule: [
    {
      sid: 's1',
      title: '计划会',
      startTime: seconds,
      endTime: seconds + 3600,
      color: '#588ce9',
      createUserName: '李四',
      viewTitle: '我的日程',
    },
    { sid: 's2', title: '计划周', startTime: seconds + 86400, endTime: seconds + 90000, allDay: 1 },
  ],
  documents: rows(25, number => ({
    fid: `f${number}`,
    title: `<em>计划</em>书${number}`,
    fileExt: 'docx',
    dataType: 1,
    fewContent: '',
    navigationList: [{ title: '部门' }, { title: '年度' }],
    dataFrom: 1,
    userName: '李四',
    updateTime: seconds,
    deleteFlag: number === 2 ? 1 : 0,
  })),
  subscriptions: [{ pubAccId: 'p1', id: 'p1', name: '计划周刊', description: '每周一期', photo: '' }],
  pendingNotice: [
    Object.assign(new IMTodo(), {
      id: 't1',
      title: '计划待审批',
      content: '请审批',
      status: 0,
      createTsLong: noon,
    }),
  ],
  workNotice: [
    {
      id: 'n1',
      appId: '1',
      catid: '',
      title: '计划提醒',
      content: '计划今天到期',
      ctime: noon,
      utime: 0,
      room: 'notify_app',
      i18nData: '',
      webUrl: '',
      status: 'UNREAD',
      serviceCode: 'plan',
      tenantId: '7',
      templateId: '',
      zeqData: '',
      mobileUrl: '',
      httpUrl: '',
      newIcon: '',
      iconFont: '',
    },
  ],
  JIRA: [{ key: 'PLAN-12', fields: { summary: '计划无法保存', status: { name: '处理中' } } }],
  dept: [{ deptId: 'd1', name: '计划部', parentOrgName: '示例公司', content: '示例公司', orgType: 2 }],
})

/** An engine that has found all this already, and tells `opened` of clicks. */
export function filledEngine(opened: (hit: SearchHit, trigger: Trigger) => void = () => {}): SearchEngine {
  const hits = sampleHits()
  // Every category gets the same callback, so `opened` has to tell them apart by the hit it
  // receives.
  const open = Object.fromEntries(Object.keys(hits).map(key => [key, opened])) as unknown as OpenHit
  const fresh = () => newCategories(open, {}, true)
  const resultData = shallowRef(fresh())

  // Nothing is awaited inside, so the whole body runs during the call; that is why the engine is
  // already filled when it is returned. The preview is cut at a fixed size, the full list at the
  // category's own `allCount`, and each has its own flag for having reached the end.
  const fill = async () => {
    for (const category of Object.values(resultData.value)) {
      const totalData = hits[category.type]
      Object.assign(category, {
        totalData,
        data: totalData.slice(0, previewSize),
        allData: totalData.slice(0, category.allCount),
        noMore: totalData.length <= previewSize,
        allNoMore: totalData.length <= category.allCount,
        isLoading: false,
      })
    }
  }
  void fill()
  return {
    resultData,
    // New categories also bring back the initial `allCount`, so pages turned before are forgotten.
    reset: () => void (resultData.value = fresh()),
    init: fill,
    getMessage: fill,
    getGroup: fill,
    async nextPage(type) {
      // `allCount` has to grow before the filling, which cuts `allData` by it. Without such a
      // category the filling merely repeats itself.
      const category = resultData.value[type]
      if (category) category.allCount += pageSize
      await fill()
    },
    restoreGlobalMessageAggregate() {},
  }
}
