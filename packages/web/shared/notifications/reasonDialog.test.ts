import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { rejectScheduleInvite } from '#http/callbacks/schedules'
import ReasonDialog from './ReasonDialog.vue'

vi.mock(import('#http/callbacks/schedules'), async original => ({
  ...(await original()),
  rejectScheduleInvite: vi.fn(),
}))

it('refuses an invitation once, and again when that has failed', async () => {
  const refuse = vi.mocked(rejectScheduleInvite)
  const dialog = mount(ReasonDialog, { props: { scheduleId: 's1' } })
  const press = () => dialog.get('.theme-btn').trigger('click')
  await press()
  await press()
  expect(refuse).toHaveBeenCalledOnce()
  refuse.mock.lastCall![0].error?.()
  await flushPromises()
  await press()
  expect(refuse).toHaveBeenCalledTimes(2)
  refuse.mock.lastCall![0].success?.()
  expect(dialog.emitted('closeDialog')).toHaveLength(1)
})
