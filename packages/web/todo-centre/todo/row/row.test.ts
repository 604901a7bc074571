/*
 * Mounts the to-do row on a test cache and lets it talk to a local recorder service, then looks at
 * the markup, the emitted events and the recorded requests. Each test starts with an empty request
 * list, a new Pinia and a new cache, set up in `beforeEach`. The helpers `put`, `button` and
 * `show` build a to-do, store it in that cache and mount a row for it. The functions for marking
 * text, tinting colours and fitting labels are called directly, without a row.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { connectService, startRecorder } from '#http/testing/recorder'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import type { IMTodo } from '#im/cache/todos/todo'
import type { TodoUpdate } from '#im/cache/types'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import { answerRequest } from './answerRequest'
import { fitLabels } from './labels'
import { markedText } from './markedText'
import { withOpacity } from './tint'
import TodoRow from './TodoRow.vue'

enableAutoUnmount(afterEach)

/**
 * The recorder's answer reads this flag at every request, so a test can switch from refusal to
 * success halfway through.
 */
let isRefused = false
const service = await startRecorder(() =>
  isRefused ? { body: { code: 1, message: '该申请已处理' } } : { body: { code: 0, data: {}, flag: 0 } },
)
afterAll(() => service.stop())

beforeEach(() => {
  isRefused = false
  service.requests.length = 0
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', tenant_id: 't1', token: 'T', sign: 'S' },
  })
  // Both hooks lead to `recordChanged`, the same function that tests call after they alter a
  // cached record by hand.
  createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
})

const todos = () => KWIMCache.getTodoManager()
/**
 * The default time comes before the spread, so a test can give its own `createTsLong`.
 */
const put = (given: TodoUpdate) => todos().updateCache({ createTsLong: 1, ...given })!
const button = (callBackExecType: string) => ({ callBackExecType, name: { text: callBackExecType } })
const show = (given: TodoUpdate, props: object = {}) =>
  mount(TodoRow, { props: { todo: put({ id: '1', ...given }), showAgree: true, showRefuse: true, ...props } })

describe('a row', () => {
  const buttons = ['agree', 'reject', 'other'].map(button)

  // The last case has `pending: 0`, which alone would make it answerable, but `isAnswerable` rules
  // out a `joinGroup` request with `doneStatus` 1 first. The button `other` appears in none of the
  // expected lists.
  test.each<[string, TodoUpdate, object, string[]]>([
    ['what the tenant shows, the main one last', { buttons }, {}, ['reject', 'agree']],
    ['only refusing', { buttons }, { showAgree: false }, ['reject']],
    ['nothing while many are chosen', { buttons }, { multiMode: true }, []],
    [
      'a request, whatever the tenant shows',
      { businessKey: 'joinSpace_1' },
      { showAgree: false },
      ['拒绝', '同意'],
    ],
    [
      'nothing on a request that is done',
      { businessKey: 'joinGroup_1', doneStatus: 1, pending: 0 } as TodoUpdate,
      {},
      [],
    ],
  ])('offers %s', (_, given, props, names) => {
    const row = show(given, props)
    expect(row.findAll('.actions button').map(found => found.text())).toEqual(names)
  })

  // `joinGroup` with pending 0 has no entry in the table of states and gets its text from the
  // special branch for done requests. `joinSpace` with -1 finds no entry either, since only
  // `joinGroup` has that key, so no state is shown.
  test.each([
    ['joinGroup_1', 1, 0, ''],
    ['joinGroup_1', 1, 1, '已同意'],
    ['joinGroup_1', 0, 1, '已拒绝'],
    ['joinSpace_1', 5, 1, '已撤销'],
    ['joinSpace_1', -1, 1, ''],
    ['groupApplyExpand_1', 4, 1, '未申请'],
  ])('says what became of %s in the state %s, done %s: %s', (businessKey, pending, doneStatus, text) => {
    const row = show({ businessKey, doneStatus, title: 'x' })
    // The state is set after mounting, so the text can only be right if the row redraws when the
    // record is reported as changed.
    todos().get('1')!.pending = pending
    recordChanged(todos().get('1')!)
    return row.vm.$nextTick(() =>
      expect(row.find('.state').exists() ? row.get('.state').text() : '').toBe(text),
    )
  })

  test("bears its application's icon as far as the client has it, else the picture", () => {
    const appIconUrl = 'https://apps.firm.example/p.png'
    const pictures = ['icon-folder', 'icon-of-theirs'].map((iconFont, id) => {
      const todo = put({ id: `i${id}` })
      Object.assign(todo, { iconFont, appIconUrl })
      return mount(TodoRow, { props: { todo } }).get('.picture').element.tagName
    })
    // `tagName` keeps the lower case of an SVG element but gives an HTML element in capitals.
    expect(pictures).toEqual(['svg', 'IMG'])
  })

  test('is ticked while many are chosen, or opens when it cannot be', async () => {
    const todoSelect = vi.fn()
    const opened: string[] = []
    const given: [id: string, type: string, doneStatus: number][] = [
      ['waiting', 'agree', 0],
      ['only to refuse', 'reject', 0],
      ['done', 'agree', 1],
    ]
    for (const [id, type, doneStatus] of given) {
      const row = show({ id, doneStatus, buttons: [button(type)] }, { multiMode: true, todoSelect })
      await row.trigger('click')
      if (row.emitted('openTodo')) opened.push(id)
    }
    expect([todoSelect.mock.calls, opened]).toEqual([[['waiting']], ['only to refuse', 'done']])
  })

  test('opens once by a double click', async () => {
    const row = show({})
    // The browser counts quick clicks in `detail`, so a double click arrives as 1 and then 2, and
    // the second must not open the to-do again.
    for (const detail of [1, 2]) await row.trigger('click', { detail })
    expect(row.emitted('openTodo')).toHaveLength(1)
  })
})

test('marks what was searched for in the text alone', () => {
  const marked = (text: string) => `<em class="found">${text}</em>`
  expect(markedText('a &amp; b<p title="b">B</p>', 'b')).toBe(
    `a &amp; ${marked('b')}<p title="b">${marked('B')}</p>`,
  )
  // The entity becomes a plain `&` in the text node, so `amp` is not found there.
  expect(markedText('a &amp; m', 'amp')).toBe('a &amp; m')
  expect(markedText('<img src=x onerror=alert(1)>i', 'i')).toBe(`<img src="x">${marked('i')}`)
  expect(markedText('<b>申请</b> <R&D>')).toBe('<b>申请</b> &lt;R&amp;D&gt;')
  // A `<` before a letter could begin a tag, and here `b` and `i` are even names of real ones.
  // Comparisons like these must survive as text.
  expect(markedText('a<b 就退回，c<i 或 i>d 则同意')).toBe('a&lt;b 就退回，c&lt;i 或 i>d 则同意')
})

// Short hex digits are doubled: `#abc` is read as aa, bb, cc, which gives 170, 187, 204. A colour
// that is already `rgba` keeps its own opacity, and four hex digits match no pattern.
test.each([
  ['#abc', 'rgba(170, 187, 204, 0.1)'],
  ['#AABBCC', 'rgba(170, 187, 204, 0.1)'],
  [' rgb(1, 2, 3)', 'rgba(1, 2, 3, 0.1)'],
  ['rgba(1,2,3,.5)', 'rgba(1,2,3,.5)'],
  ['#abcd', undefined],
  ['red', undefined],
  ['', undefined],
])('tints %s as %s', (colour, tint) => expect(withOpacity(colour, 0.1)).toBe(tint))

test('leaves room for the button that opens the other labels', () => {
  const fit = (room: number) => fitLabels(room, [40, 40, 40], () => 20)
  // Three labels with their gaps take 3 × 48 = 144. At 143 the third no longer fits, while two and
  // the button need 96 + 28 = 124. At 123 one is left, needing 48 + 28 = 76, and at 75 none.
  expect([144, 143, 124, 123, 76, 75].map(fit)).toEqual([3, 2, 2, 1, 1, 0])
})

test('is not decided by the second click of a double click, which was meant for the row above', async () => {
  const agree = show({ buttons: [button('agree')] }).get('.actions button')
  await agree.trigger('click', { detail: 2 })
  expect(service.requests).toEqual([])
  // The same button does send with `detail` 1, which shows that the count of the click held it
  // back before.
  await agree.trigger('click', { detail: 1 })
  await vi.waitFor(() => expect(service.requests).not.toEqual([]))
})

describe('a request', () => {
  const about = { groupId: 'g1', qzId: 7, memberId: '2003', applyId: 'a1', id: 'i1', fromId: 'f1' }
  const keys = ['joinGroup_1', 'joinSpace_1', 'groupApplyExpand_12_34_56_78']

  // The numbers are those that `requestState.ts` turns into text: refusing is -1, 4 or 2,
  // depending on the kind of request.
  test.each([
    [keys[0]!, true, 1, 'group/pc/acceptApply/7/g1/2003'],
    [keys[0]!, false, -1, 'group/pc/refuseApply/7/g1/2003'],
    [keys[1]!, false, 4, 'pc-api/qz/refuse'],
    [keys[2]!, true, 1, 'group/pc/acceptUpgrade/g1'],
    [keys[2]!, false, 2, 'group/pc/refuseUpgrade/g1'],
  ])('%s is answered with %s, once', async (businessKey, accept, pending, path) => {
    const todo = put({ id: '1', businessKey, businessData: about })
    isRefused = true
    answerRequest(todo, accept)
    await vi.waitFor(() => expect(document.body.textContent).toContain('该申请已处理'))
    expect(todo.pending).toBeUndefined()
    isRefused = false
    answerRequest(todo, accept)
    // The opposite answer follows at once and must send nothing. The two requests expected below
    // are the refused attempt and its repetition, both with the path of the first choice.
    answerRequest(todo, !accept)
    await vi.waitFor(() => expect(todo.pending).toBe(pending))
    const answers = service.requests.filter(request => !request.path.endsWith('items/read'))
    expect(answers.map(request => request.path.endsWith(path))).toEqual([true, true])
    // The message would otherwise still be in the page, and the next case would find it before its
    // own request was refused.
    document.body.innerHTML = ''
  })

  test('to enlarge a group is one for all administrators', async () => {
    // Compared with `groupApplyExpand_12_34_56_78`, the second key differs in case and in its last
    // part and still counts as the same request. The first has 567 in place of 56 and must not
    // match, although it begins alike.
    const others = ['groupApplyExpand_12_34_567_8', 'GROUPAPPLYEXPAND_12_34_56_9']
    const [stranger, same] = others.map((businessKey, id) => put({ id: `o${id}`, businessKey }))
    answerRequest({ id: '1', businessKey: keys[2], businessData: about } as unknown as IMTodo, true)
    await vi.waitFor(() => expect(same!.pending).toBe(1))
    expect(stranger!.pending).toBeUndefined()
  })
})
