import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import FsFrame from './FsFrame.vue'

enableAutoUnmount(afterEach)

const widths: number[] = []
const hear = (width: number) => void widths.push(width)

beforeEach(() => {
  vi.useFakeTimers()
  storage.clear()
  widths.length = 0
  $eventbus.$on('onframeWith', hear)
})
afterEach(() => {
  $eventbus.$off('onframeWith', hear)
  vi.useRealTimers()
})

async function open(path: string, min: number) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: FsFrame }],
  })
  await router.push(path)
  return mount(FsFrame, {
    props: { min },
    slots: { digestGroup: '<p id="group" />' },
    global: { plugins: [router] },
  })
}

it('keeps a remembered width between its limits, beside the other settings of the device', async () => {
  storage.set('SYSTEM_SETTING', { digestWidth: 500, editorHeight: 200 })
  await open('/main/im/0/0/0', 330)
  expect(widths).toEqual([500, 430])
  vi.advanceTimersByTime(1000)
  expect(storage.get('SYSTEM_SETTING')).toEqual({ digestWidth: 430, editorHeight: 200 })
})

it('follows the pointer until the button is released, and stores the width once', async () => {
  const frame = await open('/main/im/0/0/0', 330)
  const set = vi.spyOn(storage, 'set')
  const line = frame.get<HTMLElement>('.grab')
  const move = (clientX: number) => document.dispatchEvent(new MouseEvent('mousemove', { clientX }))
  expect(line.element.style.cursor).toBe('e-resize')
  await line.trigger('mousedown', { clientX: 390 })
  for (const x of [420, 450, 900]) move(x)
  await frame.vm.$nextTick()
  expect(line.element.style.cursor).toBe('w-resize')
  expect(frame.classes()).toContain('resiable')
  move(440)
  await line.trigger('mousedown', { clientX: 440, button: 2 })
  document.dispatchEvent(new MouseEvent('mouseup'))
  move(460)
  expect(widths.slice(2)).toEqual([360, 390, 430, 380])
  vi.advanceTimersByTime(1000)
  expect(set.mock.calls).toEqual([['SYSTEM_SETTING', { digestWidth: 380 }]])
  set.mockRestore()
})

it('has a fixed column outside the conversations', async () => {
  const frame = await open('/main/contacts', 236)
  vi.advanceTimersByTime(1000)
  expect([widths, frame.find('.grab').exists(), storage.get('SYSTEM_SETTING')]).toEqual([
    [236],
    false,
    undefined,
  ])
})

it('shows and hides the group panel, which is told before it goes', async () => {
  const frame = await open('/main/im/0/0/0', 330)
  const told = vi.fn(() => frame.find('#group').exists())
  $eventbus.$on('onSwitchDigestPage', told)
  const toggle = async () => {
    $eventbus.$emit('openDigestGroup', { id: '1', name: '重点', allSessions: {}, unreadSessions: {} })
    await frame.vm.$nextTick()
    return frame.find('#group').exists()
  }
  expect([await toggle(), told.mock.calls.length]).toEqual([true, 0])
  expect([await toggle(), told.mock.results]).toEqual([false, [{ type: 'return', value: true }]])
  $eventbus.$off('onSwitchDigestPage', told)
})
