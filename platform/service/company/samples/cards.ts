/*
 * Builds the bodies of sample card messages, as pairs of a plain `text` and an `extend` object.
 * Two small wrappers put shared permissions and a default version around what a card sets itself,
 * and the two exported lists feed them with views from `views.ts`, mostly one view to a card.
 * Nothing is stored here: `seedSamples` encodes the results and appends them to a chat in the
 * order of these lists.
 */
import { type Pictures, type View, applicationViews, chartViews, commonViews } from './views'

/**
 * Spread before the card's own fields, so a single card can still switch one of them off.
 */
const permissions = { isAllowForward: true, isAllowCopy: true, isAllowReply: true, isAllowLaterDeal: true }

/**
 * Beyond `contentZone` the fields are unknown to the type, so a misspelt title or button field is
 * not reported by the compiler.
 */
type Card = Record<string, unknown> & { contentZone?: View[] }

/**
 * `card` is spread last and wins over the defaults: the last of `universalCards` passes
 * `cardVersion: 10`, which replaces the 9.
 */
const universal = (card: Card) => ({
  text: '[卡片]',
  extend: { extend_type: 'universalMessage', customData: { cardVersion: 9, ...permissions, ...card } },
})
const robotCard = (card: Card) => ({
  text: '[卡片]',
  extend: { extend_type: 'robotMessage', customData: { cardVersion: 1, ...permissions, ...card } },
})

/** Cards of applications: one as they usually look, then every view, then what headers and buttons can be. */
export function universalCards(pictures: Pictures, asker: string) {
  const { icon, picture, page } = pictures
  const reply = { replyUser: '1001', replyText: '弱网下为什么会重发？给个改法' }
  // Taken by position: the plain text view has to stay at the head of `commonViews`, and the tips
  // view at the head of `applicationViews`.
  const [text] = commonViews(pictures)
  const [tips] = applicationViews(pictures, asker)
  // 35 cards: the usual one, 27 with a single view (13 common, 6 charts, 8 of applications), then
  // 7 that vary header, colour and version.
  return [
    universal({
      titleZone: { type: 0, icon: icon('apps'), title: '2.0 版本发布 · 全量回归与弱网重发', status: '77%' },
      contentZone: [
        {
          type: 'textView',
          data: { text: '已完成 186 条，共 240 条。弱网重发由赵六跟进，预计 18:30 完成。' },
        },
        { type: 'progressView', data: { progress: 0.77, colorIndex: 0 } },
        tips!,
      ],
      bottomZone: {
        buttons: [
          { text: '查看报告', isHighlight: true, actionType: 'openUrl', actionData: { webUrl: page } },
          { text: '提醒负责人', actionType: 'textToChat', actionData: { text: '@赵六 请看一下进度' } },
          { text: '开始发布', enable: 'false' },
        ],
      },
    }),
    ...[...commonViews(pictures), ...chartViews, ...applicationViews(pictures, asker)].map(view =>
      universal({ contentZone: [view] }),
    ),
    universal({
      titleZone: { type: 2, reply },
      contentZone: [text!],
      thoughtChain: {
        ownerUserId: asker,
        response: [
          { index: 0, type: 'start', stepName: '查找相关讨论', endState: 'success' },
          {
            index: 1,
            type: 'thinking',
            stepName: '分析重发的原因',
            result: '没有去重。',
            endState: 'success',
          },
        ],
      },
    }),
    universal({ titleZone: { type: 3, coverImage: { imageUrl: picture } }, contentZone: [text!] }),
    ...[0, 1, 2, 3].map(statusSignetColor =>
      universal({
        titleZone: { type: 0, title: '出差申请', status: '进行中', statusStyle: 1, statusSignetColor },
        contentZone: [text!],
        bottomZone: { showViewDetail: true, rightDetail: '今天' },
        webUrl: page,
      }),
    ),
    universal({ cardVersion: 10, agentPreview: true, contentZone: [text!, { type: 'laterView', data: {} }] }),
  ]
}

export function robotCards(pictures: Pictures) {
  const { icon, picture } = pictures
  const [text] = commonViews(pictures)
  // 23 cards, without the views of applications. The first one needs the bar chart to stay at
  // index 0 of `chartViews`.
  return [
    robotCard({
      titleZone: { type: 0, icon: icon('rss'), text: '本周缺陷，按模块' },
      contentZone: [{ type: 'textView', data: { text: '新增 72 件，比上周少 18 件。' } }, chartViews[0]!],
      bottomZone: { icon: icon('chart-bar'), text: '质量看板', tag: '每日 18:00' },
    }),
    ...[...commonViews(pictures), ...chartViews].map(view => robotCard({ contentZone: [view] })),
    robotCard({ titleZone: { type: 2, reply: { replyUser: '1001', replyText: '这周的数字出来了吗？' } } }),
    robotCard({ titleZone: { type: 3, customImage: { imageUrl: picture } }, contentZone: [text!] }),
    robotCard({ cardVersion: 2, contentZone: [text!] }),
  ]
}
