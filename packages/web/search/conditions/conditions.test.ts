/*
 * Mounts the condition bar and drives it like a user, through clicks on its chips and the reset
 * button. The hosted dialog is replaced by a stub that keeps its settings, so a test answers by
 * calling onConfirm itself. What the bar tells its parent is read from the emitted
 * updateSearchConditions events, oldest first.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import type { MemberPickerSettings } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { createTestCache } from '#im/cache/testing/testCache'
import DayRange from '#web/shared/search/DayRange.vue'
import MsgConditionSearch from './MsgConditionSearch.vue'

let picker: MemberPickerSettings
pageActions.openWebDialog.ownedBy(async () => ({ meta, onClose }) => {
  picker = meta!
  onClose?.()
  return { close() {} }
})

beforeEach(() => {
  setActivePinia(createPinia())
  createTestCache()
})

async function bar() {
  const view = mount(MsgConditionSearch)
  const chips = view.findAll('.pick')
  const reports = () => view.emitted<[unknown]>('updateSearchConditions') ?? []
  // The dialog opens asynchronously, so picker holds this chip's settings only after the first
  // flush. The second lets the chip render the answer.
  const pick = async (chip: number, result: object) => {
    await chips[chip]!.trigger('click')
    await flushPromises()
    picker.onConfirm!(result)
    await flushPromises()
  }
  return { view, chips, reports, pick }
}
const people = ['一', '二', '三'].map((name, index) => ({ memberId: String(index + 1), name }))

it('shows the first of those who were picked, and takes them away one by one', async () => {
  const { chips, reports, pick } = await bar()
  await pick(1, { members: people })
  expect(chips[1]!.text()).toBe('一+2')
  await chips[1]!.find('[aria-label="移除 一"]').trigger('click')
  expect(chips[1]!.text()).toBe('二+1')
  expect(reports().at(-1)).toMatchObject([{ members: [{ id: '2', type: 'chat' }, { id: '3' }], digests: [] }])
  await chips[1]!.trigger('click')
  await flushPromises()
  // The entry taken away from the chip must also leave the picker's stored answer, or person 1
  // would be ticked again.
  expect(picker.haveSelected).toEqual({ members: people.slice(1) })
  await chips[1]!.find('.end').trigger('click')
  expect([chips[1]!.text(), reports().at(-1)]).toEqual(['发送人', []])
})

it('tells of each condition that a reset takes away, and at last of none', async () => {
  const { view, reports, pick } = await bar()
  await pick(0, { groups: [{ imGroupId: 'g1', name: '组' }] })
  await pick(1, { members: people.slice(0, 1) })
  view.findComponent(DayRange).vm.$emit('update:days', ['2026-03-05', '2026-03-05'])
  // Months count from 0, so 2 is March. The end is 86,399 seconds later, at 23:59:59 of the same
  // day.
  const day = new Date(2026, 2, 5).getTime()
  expect(reports().at(-1)).toMatchObject([
    { digests: [{ id: 'g1' }], members: [{ id: '1' }], startTime: day, endTime: day + 86_399_000 },
  ])
  await view.find('.reset').trigger('click')
  // The two picks and the day made three reports. Of the reset's reports, the second still carries
  // the days with 0 entries, and the last carries nothing.
  const counted = reports().slice(3) as [undefined | { digests: object[]; members: object[] }][]
  expect(counted.map(([left]) => left && left.digests.length + left.members.length)).toEqual([
    1,
    0,
    undefined,
  ])
  // A reset with nothing left to take away stays silent: 3 + 3 reports remain 6.
  await view.find('.reset').trigger('click')
  expect(reports()).toHaveLength(6)
})
