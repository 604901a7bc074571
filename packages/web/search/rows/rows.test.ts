/*
 * Checks what a search row shows and where its clicks lead, mostly by mounting `ResultItem` on a
 * sample hit with some fields replaced. Each test starts from a new store with a logged-in user,
 * and a cache that knows one contact. `draw` hands back the mounted view and its lines of text for
 * comparison; the functions that cut text are tested without a view.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useUserStore } from '#web/base'
import { sampleHits } from '../testing/filledCategories'
import type { CategoryHits, CategoryKey } from '../types'
import { cutOutContent, markedPieces } from './marked'
import ResultItem from './ResultItem.vue'

const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/:place(.*)', component: { template: '<i />' } }],
})

// Pinia must be active before the user store is asked for. Member 1002 sends the sample messages,
// so his cached name 李四 is what their rows show.
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  const userInfo = { member_id: '1001', name: '张三', qz_id: '8', tenant_id: 't7', qz_name: '星河科技' }
  useUserStore().update_userinfo({ userInfo })
  const { cache } = createTestCache()
  cache.getRosterManager().updateCache({ id: '1002', name: '李四' })
})

/**
 * Fields in `hit` win over the sample's even when undefined: `deleteFlag: undefined` replaces the
 * 0. White space is collapsed, so line breaks in the template do not count.
 */
async function draw<Key extends CategoryKey>(itemType: Key, hit: object, props: object = {}) {
  const itemContent = { ...sampleHits()[itemType][0]!, ...hit } as CategoryHits[Key]
  const view = mount(ResultItem, {
    props: { itemType, itemContent, keyword: '计划', ...props } as never,
    global: { plugins: [router] },
  })
  await flushPromises()
  const lines = view.findAll('.first, .line').map(line => line.text().replaceAll(/\s+/g, ' '))
  return { view, lines, found: view.findAll('mark, em').map(mark => mark.text()) }
}

// An empty third column means no match: case counts, and a simplified keyword is retried in
// traditional form, not the reverse.
it.each([
  ['后端 Word', 'word', ''],
  ['發布', '发', '發'],
  ['发布', '發', ''],
  ['壹号', '一', '壹'],
  ['if a<b then a', 'a<b', 'a<b'],
])('marks in %s what was typed as %s', (text, keyword, found) => {
  const pieces = markedPieces(text, keyword)
  expect([pieces[1], pieces.join('')]).toEqual([found, text])
})

it('cuts what stands far before the keyword', () => {
  // Of 60 characters before the keyword, 60 - 47 = 13 are dropped; exactly 47 is still within the
  // limit.
  const text = (before: number) => `${'一'.repeat(before)}词后`
  expect(cutOutContent(text(47), '词')).toBe(text(47))
  expect(cutOutContent(text(60), '词')).toBe(`...${text(47)}`)
  expect(cutOutContent(`${'一'.repeat(60)}Word`, 'word')).toBe(`...${'一'.repeat(47)}Word`)
})

/**
 * `customData` is JSON text inside the JSON. Of its two views only the `imageView` yields a
 * picture.
 */
const bothPictures = JSON.stringify({
  content: '计划',
  extend: {
    extend_type: 'imageTextMessage',
    customData: JSON.stringify({
      views: [{ type: 'imageView', data: { path: 'a.png' } }, { type: 'textView' }],
    }),
  },
})

it.each([
  ['contacts', { orgName: '', type: 'digitalAiAssistant' }, ['计划员1', '专员数智员工']],
  ['contacts', { orgName: '', isFriend: 1, extendName: '' }, ['计划员1', '我的好友']],
  ['contacts', { deptName: '' }, ['计划员1', '专员示例公司']],
  [
    'group',
    { searchType: 'containMember', containMemberName: '李计划' },
    ['计划<1>组', '包含：李计划、王五'],
  ],
  ['message', { total: 5 }, ['李四12-21 04:00', '5条相关记录']],
  ['message', {}, ['李四12-21 04:00', '李四：计划<b>已定</b>，if a<b then c']],
  ['documents', { deleteFlag: null }, ['计划书1.docx']],
  [
    'documents',
    { deleteFlag: undefined, fewContent: '见<em>计划</em>' },
    ['计划书1.docx', '见计划', '年度·李四 更新于12-21 04:00'],
  ],
  ['JIRA', {}, ['PLAN-12计划无法保存', '更新于:状态:处理中报告人: 未指派指派给: 未指派']],
] as const)('says of %s with %o what there is to know', async (type, hit, lines) => {
  // A fixed today, six days after the sample hits, keeps the expected texts independent of the day
  // of the run. Real time returns before the comparison, so a failed one does not leave the date
  // set.
  vi.setSystemTime('2026-12-27')
  const drawn = await draw(type, hit, { pickGroupMemberNames: '王五' })
  vi.useRealTimers()
  expect(drawn.lines).toEqual(lines)
})

it('shows the pictures of a message, unless it is for others', async () => {
  const [group] = sampleHits().message
  const items = 'items' in group! ? group.items : []
  const pictures = async (isMasked: boolean) => {
    const { view } = await draw('message', { items: [{ ...items[0]!, content: bothPictures, isMasked }] })
    return view.findAll('.images img').map(image => image.attributes('src'))
  }
  expect([await pictures(false), await pictures(true)]).toEqual([['a.png.thumb.jpg'], []])
})

// The sample lasts from 04:00 to 05:00. The text '3' beside the number 3 checks that `seq` and
// `total` are compared as numbers.
it.each([
  [{ isCross: 1, seq: 1, total: 3 }, '04:00'],
  [{ isCross: 1, seq: 2, total: 3 }, '全天'],
  [{ isCross: 1, seq: '3', total: 3 }, '直到05:00'],
  [{}, '04:00-05:00'],
  [{ allDay: 1 }, '全天'],
])('says when on its day a schedule with %o is', async (hit, time) => {
  const { view } = await draw('schedule', hit, { selectTab: 'schedule' })
  expect(view.find('.line span').text()).toBe(time)
})

it('leads from a picture to the name card, and from there to the chat with whom it shows by then', async () => {
  const showNameCard = vi.fn()
  pageActions.showNameCard.ownedBy(async () => showNameCard)
  const { view } = await draw('contacts', {})
  await view.find('.card').trigger('click')
  await flushPromises()
  const [{ id, callback }] = showNameCard.mock.lastCall!
  callback({ id, type: 'chat' })
  expect([id, view.emitted('goToMessage')]).toEqual(['1101', [[]]])

  // For 1001, who is not the row's own 1101, the callback goes over the event bus, and the row's
  // own event stays at one.
  const opened = vi.fn()
  const end = $eventbus.hear({ goToMessage: opened })
  callback({ id: '1001', type: 'chat' })
  end()
  expect([opened.mock.lastCall![0].id, view.emitted('goToMessage')!.length]).toEqual(['1001', 1])
})
