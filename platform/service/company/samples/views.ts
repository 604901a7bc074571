/** Views of cards, one of each kind. `icon` and `picture` are addresses. */

export interface Pictures {
  /** A drawing of the service's by its name. */
  icon: (name: string) => string
  /**
   * Also used by `applicationViews` as both thumbnail and play address of the video view.
   */
  picture: string
  /**
   * The page that links and buttons open; it is passed on as their `webUrl`.
   */
  page: string
}

/**
 * The open index lets a view carry fields beside `data`, such as `name` on the picture or
 * `multiData` on the list of links. The price is that the compiler doesn't notice a misspelt one.
 */
export type View = { type: string; data: object; [field: string]: unknown }

/**
 * What is in `more` lands next to `data`, not inside it, and would replace `type` or `data` if it
 * named them. Views that keep their content outside `data` pass an empty object for it.
 */
const view = (type: string, data: object, more: object = {}): View => ({ type, data, ...more })

/**
 * Long on purpose: it is the text of the view with `fold: true`, which needs enough of it to have
 * something to fold.
 */
const longText =
  '本周完成 186 条用例，共 240 条。弱网重发由赵六跟进，消息漫游由周子墨跟进。断网重连后偶现的重复消息已经修复，' +
  '等待在三种系统上复测。大群成员列表改成了虚拟滚动，五千人的群也能顺畅滚动。安装包体积减少了 18 MB，启动快了 300 毫秒。' +
  '其余 54 条用例预计明天中午前跑完，结果会更新在这张卡片里。'

/** Views that cards of applications and of robots share. */
export const commonViews = ({ icon, picture, page }: Pictures): View[] => [
  view('textView', {
    text: '已完成 186 条，共 240 条。弱网重发由赵六跟进 [微笑]，详见 https://www.xinghe.example/report',
  }),
  ...[1, 2, 3].map(level => view('textView', { text: `第 ${level} 级文字`, level, icon: icon('rocket') })),
  view('textView', { text: longText, fold: true }),
  view('imageView', { url: picture, isPreviewable: true }, { name: '周活跃趋势.png' }),
  view('lineView', {}),
  view('linkView', { showText: '查看完整的测试报告', webUrl: page }),
  view(
    'multiLinkView',
    {},
    {
      multiData: [
        { showText: '打开发布计划', operationType: 0, operationData: { webUrl: page } },
        {
          showText: '还有哪些问题没有解决？',
          operationType: 2,
          operationData: { text: '还有哪些问题没有解决？' },
        },
        { showText: '继续问我', operationType: 98, operationData: {} },
      ],
    },
  ),
  view('progressView', { progress: 0.77, colorIndex: 0 }),
  view('progressView', { progress: 0.4, colorIndex: '3' }),
  view('buttonView', {
    text: '写进输入框',
    actionType: 'textToChat',
    actionData: { text: '收到，我来处理' },
  }),
  view('buttonView', { text: '打开页面', actionType: 'openUrl', actionData: { webUrl: page } }),
]

/**
 * Paired with `defects` by index in the charts below, so both lists need the same length and
 * order: 消息 has 23, 会议 has 14. A module without a number would get undefined.
 */
const modules = ['消息', '会议', '文库', '日程', '通讯录', '应用', '搜索']
/**
 * They add up to 72 (23 + 14 + 11 + 9 + 6 + 5 + 4). That sum is written out by hand in the middle
 * of the pie, in the indicator card and in the text of the first robot card, so a change here has
 * to be carried there.
 */
const defects = [23, 14, 11, 9, 6, 5, 4]

/**
 * A constant and not a function like the other two lists, because no chart needs an address.
 * Values come in more than one form: the indicators mix numbers with the string '1280', and one is
 * a fraction.
 */
export const chartViews: View[] = [
  view('chartBarView', { labels: modules, barDataSet: [{ values: defects }] }),
  view('chartHorizontalBarView', {
    horizontalBarDataSet: modules.map((label, index) => ({ label, x: defects[index] })),
  }),
  view('chartLineView', {
    labels: ['周一', '周二', '周三', '周四', '周五'],
    lineDataSet: [
      { label: '新增', values: [12, 18, 9, 14, 7] },
      { label: '修复', values: [8, 15, 16, 12, 11] },
    ],
  }),
  view('chartPieView', {
    pieDataSet: modules.map((label, index) => ({ label, value: defects[index] })),
    centerText: '缺陷',
    centerCount: 72,
  }),
  view('chartIndicatorCardView', {
    indicatorData: [
      { name: '新增', data: 72, color: 'RED' },
      { name: '修复', data: '1280', color: 'GREEN' },
      { name: '通过率', data: 97.5, color: 'BLUE', exclusive: true },
    ],
  }),
  view('rankBarView', {
    rankBarDataSet: modules.map((name, index) => ({ name, data: defects[index] })),
    colorIndex: 0,
  }),
]

/**
 * Brings together a heading, bold text, a bare address, a code block, a numbered list, a table
 * with a right-aligned column and a quotation. The backticks of the code block are escaped because
 * the whole text is a template literal, and the blank lines keep the blocks apart.
 */
const markdown = `## 重发的原因

原因是**重连后没有去重**，见 https://www.xinghe.example/docs 。补发前先核对消息 id 即可：

\`\`\`typescript
for (const message of outbox.pending()) {
  if (!seen.has(message.id)) await resend(message)
} // 已送达的跳过
\`\`\`

1. 先在弱网下重现
2. 再看发送队列的日志

| 系统 | 结果 | 耗时 |
| --- | --- | ---: |
| Windows | 通过 | 42 s |
| macOS | 通过 | 38 s |

> 结论：可以按计划发布。
`

/** Views that only cards of applications have. */
export const applicationViews = ({ icon, picture }: Pictures, asker: string): View[] => [
  view('tipsView', { text: '每 30 分钟更新一次', icon: icon('clock') }),
  view('gapView', { value: 2 }),
  view('textView', { text: '这段是 **Markdown**', type: 1 }),
  view('inviteUserListView', {
    users: [
      {
        vltUserId: 'u2005',
        name: '孙雨桐',
        avatar: '',
        desc: '交互设计师',
        actionButton: { text: '邀请入群', isHighlight: true, enable: true },
      },
    ],
  }),
  view('videoView', { thumb: picture, playUrl: picture, ratio: 1.6 }),
  view('llmDescribeView', { text: '由 AI 生成，仅供参考' }),
  view('markdownView', { text: markdown }),
  view(
    'LLMAnswerView',
    {},
    {
      authUsers: [asker],
      contextId: 'sample',
      LLMData: [
        { type: 'LLMAnswerBeLiked', data: { enable: true } },
        { type: 'LLMAnswerDislike', data: { enable: true, needInput: true } },
      ],
    },
  ),
]
