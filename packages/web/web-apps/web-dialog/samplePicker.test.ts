/*
 * Loads the sample member picker's scripts once and then uses it as a person would: options go to
 * the constructor, clicks and input go to the rendered elements, and results are read from the
 * rows on show or from the opener's callback.
 */
import { beforeAll, expect, it, vi } from 'vitest'

type Picker = new (settings: object) => { getDataEvent(): void }
let Picker: Picker

beforeAll(async () => {
  // Stubbed before the scripts load, so no request of theirs can succeed and the people come from
  // the options below.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('offline')))
  await import('../../../../platform/service/http/element.js' as string)
  await import('../../../../platform/service/http/face.js' as string)
  await import('../../../../platform/service/segments/memberPicker/page.js' as string)
  Picker = (globalThis as unknown as { KorvaneWebSelectMember: Picker }).KorvaneWebSelectMember
})

/**
 * A row that is checked and disabled reads `张三 ticked for good`.
 */
const boxes = () =>
  [...document.querySelectorAll<HTMLInputElement>('.rows input')].map(
    ({ checked, disabled, parentElement }) =>
      `${parentElement!.querySelector('.name')!.textContent}${checked ? ' ticked' : ''}${disabled ? ' for good' : ''}`,
  )
/**
 * Takes the first button or label that contains the text, and throws if there is none.
 */
const press = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button, label')]
    .find(({ textContent }) => textContent?.includes(text))!
    .click()

it('knows who is ticked in a tab that its opener fills, and gives all of them back', () => {
  const onConfirm = vi.fn()
  const data = [
    { memberId: '1', name: '张三', checked: true, isRequired: true },
    { memberId: '2', name: '李四', checked: true },
    { memberId: '3', name: '王五' },
    { memberId: '4', name: '赵六' },
  ]
  new Picker({
    customTabs: [{ key: 'list', title: '群成员', type: 'list', data }],
    tabKeys: ['list'],
    onConfirm,
  })
  expect(boxes()).toEqual(['张三 ticked for good', '李四 ticked', '王五', '赵六'])
  press('李四')
  press('王五')
  press('确定')
  // All four come back in their given order: 李四 was pressed off, 王五 on, and the untouched 赵六 has
  // an explicit false.
  const [{ customTab }] = onConfirm.mock.lastCall as [{ customTab: { data: typeof data }[] }]
  expect(customTab[0]!.data.map(({ checked }) => checked)).toEqual([true, false, true, false])
})

it('finds people whom folders of the opener hold', async () => {
  // Folder 2 fails on purpose: the person from folder 1 must be found all the same.
  const onLoad = vi.fn((folder: { deptId: string }, answer: (people: object[]) => void) => {
    if (folder.deptId === '2') throw new Error('busy')
    answer([{ memberId: 9, name: '周外' }])
  })
  const outside = {
    key: 'k',
    title: '外部人员',
    type: 'dept',
    onLoad,
    data: [{ deptId: '1' }, { deptId: '2' }],
  }
  new Picker({ customTabs: [outside], tabKeys: ['deptMember', 'k'] })
  const field = document.querySelector<HTMLInputElement>('.search')!
  field.value = '周'
  // Setting `value` from a script fires no event, so the search has to be set off by hand.
  field.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(boxes()).toEqual(['周外']))
})
