/*
 * Mounts the upgrade panel against a local service that answers every change with 503, and checks
 * that the panel goes by the application status instead of the lost answer. `status` and `works`
 * are shared by the service and the test: the first step leaves the status alone, the later two
 * change it behind the failed reply.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, expect, it, vi } from 'vitest'
import { fieldsOf } from '#common/json'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import FsUpgrade from './FsUpgrade.vue'

/** 0 stands for an application that waits. */
let status = 4
/** The service does what it is asked for, or does not; it never gets to answer. */
let works = false
/**
 * A request with status 1 moves the state from 4 to 0, and the next one, with another status, to
 * 3. The status query reads the same variable, so it tells what really happened.
 */
const service = await startRecorder(({ path, body }) => {
  if (path.includes('upgradeStatus')) return { body: { code: 0, data: { status, fromId: 'f' } } }
  if (works) status = fieldsOf(body).status === 1 ? 0 : 3
  return { status: 503 }
})
afterAll(() => service.stop())

it('finds out whether an application was made when the answer was lost', async () => {
  setActivePinia(createPinia())
  connectStore()
  connectService(service.url, { member_id: '1001', tenant_id: 'home', token: 't' })
  const entity = createTestCache().cache.getGroupManager().updateCache({ id: 'group_7_51' })!
  const panel = mount(FsUpgrade, { props: { entity, maxUser: 1000 }, attachTo: document.body })
  const button = () => panel.get('button')
  const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
  async function confirm(reason = '') {
    // The button may still be disabled from the step before, and a click on it would then do
    // nothing.
    await vi.waitFor(() => expect(button().attributes('disabled')).toBeUndefined())
    await button().trigger('click')
    await shows(reason ? '申请原因' : '确认撤销申请吗')
    const field = document.querySelector('textarea')
    if (field && reason) {
      field.value = reason
      // Setting `value` from a script fires no event, so the field's listener has to be told.
      field.dispatchEvent(new Event('input'))
      await panel.vm.$nextTick()
    }
    document.querySelector<HTMLElement>('.confirm-wrapper .theme-btn')!.click()
  }
  await confirm('人多')
  await shows('503')
  expect(button().text()).toBe('提交申请')
  // From here the service does the work and still answers 503.
  works = true
  await confirm('人多')
  await shows('提交申请成功')
  expect(button().text()).toBe('撤销申请')
  await confirm()
  await shows('撤销申请成功')
})
