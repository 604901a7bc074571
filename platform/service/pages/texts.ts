/** The texts of the company's pages in English and in traditional characters. */
const texts: Record<string, [english: string, traditional: string]> = {
  '网络异常，请稍后再试': ['The network is not working. Try again later', '網路異常，請稍後再試'],
  重新加载: ['Try again', '重新載入'],
  返回: ['Back', '返回'],
  确定: ['OK', '確定'],
  取消: ['Cancel', '取消'],
  '{name}今天没有安排': ['{name} has nothing planned today', '{name}今天沒有安排'],
  '{name}，您好': ['Hello {name}', '{name}，您好'],
  上一周: ['Previous week', '上一週'],
  下一周: ['Next week', '下一週'],
  今天: ['Today', '今天'],
  今天没有日程: ['Nothing planned today', '今天沒有日程'],
  今日日程: ['Today', '今日日程'],
  会议号: ['Meeting ID', '會議號'],
  保存: ['Save', '儲存'],
  全天: ['All day', '全天'],
  关闭: ['Close', '關閉'],
  '切换到{name}': ['Switch to {name}', '切換到{name}'],
  刷新: ['Refresh', '重新整理'],
  加入会议: ['Join', '加入會議'],
  参与人: ['People', '參與人'],
  发起人: ['Organiser', '發起人'],
  取消日程: ['Cancel event', '取消日程'],
  地点: ['Place', '地點'],
  备注: ['Notes', '備註'],
  已创建: ['Created', '已建立'],
  已拒绝: ['Declined', '已拒絕'],
  已接受: ['Accepted', '已接受'],
  开始时间: ['Starts at', '開始時間'],
  待我审批: ['Awaiting me', '待我審批'],
  待接受: ['No answer yet', '待接受'],
  忙碌: ['Busy', '忙碌'],
  我的企业: ['My companies', '我的企業'],
  拒绝: ['Decline', '拒絕'],
  拒绝原因: ['Reason', '拒絕原因'],
  接受: ['Accept', '接受'],
  搜索日程: ['Search events', '搜尋日程'],
  日程: ['Calendar', '日程'],
  日程忙闲: ['Free and busy', '日程忙閒'],
  新建日程: ['New event', '新增日程'],
  日期: ['Date', '日期'],
  时间: ['Time', '時間'],
  工作台: ['Workbench', '工作臺'],
  未完成任务: ['Open tasks', '未完成任務'],
  未读公告: ['Unread news', '未讀公告'],
  标题: ['Title', '標題'],
  每周重复: ['Every week', '每週重複'],
  没有待审批的事项: ['Nothing awaits your approval', '沒有待審批的事項'],
  添加: ['Add', '新增'],
  '确认要取消“{title}”吗？参与人的日程中也会移除。': [
    'Cancel “{title}”? It leaves the calendars of everybody invited, too.',
    '確認要取消“{title}”嗎？參與人的日程中也會移除。',
  ],
  '确认要拒绝该日程吗？': ['Decline this event?', '確認要拒絕該日程嗎？'],
  '确认要退出客户端的登录吗？': ['Sign out of the client?', '確認要登出客戶端嗎？'],
  '移除{name}': ['Remove {name}', '移除{name}'],
  结束日期: ['Last day', '結束日期'],
  结束时间: ['Ends at', '結束時間'],
  编辑: ['Edit', '編輯'],
  编辑日程: ['Edit event', '編輯日程'],
  视频会议: ['Video meeting', '視訊會議'],
  退出登录: ['Sign out', '登出'],
}

/**
 * Here place is the position in each pair above: 0 picks the English form, 1 the traditional one.
 * Since `as const` keeps it as 0 | 1, the compiler checks it against the pair, and a place of 2
 * would not compile.
 */
const tables = [
  { code: 'en_US', tag: 'en', place: 0 },
  { code: 'zh_TW', tag: 'zh-TW', place: 1 },
] as const

/** The language that a client names in its user agent or in the address. */
export function textsFor(named: string) {
  // The match is exact: 'en_US' finds its row, while 'en' or 'en-US' finds none and is treated
  // like an unknown language.
  const table = tables.find(({ code }) => code === named)
  // An unknown language is no error. The keys are themselves the simplified texts, so an empty
  // table leaves a caller to show the key when its lookup finds nothing.
  if (!table) return { tag: 'zh-CN', texts: {} as Record<string, string> }
  // With place 0, 返回 becomes the entry ['返回', 'Back']. Placeholders such as {name} are copied
  // unfilled.
  const entries = Object.entries(texts).map(([source, forms]) => [source, forms[table.place]])
  // The tag is in the form that web pages use, zh-TW for zh_TW. The object is built anew on each
  // call, so changing it does not touch the pairs above.
  return { tag: table.tag, texts: Object.fromEntries(entries) as Record<string, string> }
}
