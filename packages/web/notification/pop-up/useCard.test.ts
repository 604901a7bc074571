import { nextTick, ref } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { inComponent } from '#web/base/testing/inComponent'
import { useCard } from './useCard'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('shows the notices of a busy chat, though its picture does not come', async () => {
  vi.useFakeTimers()
  const shell = fakeShell()
  vi.stubGlobal('korvane', shell.korvane)
  const { card } = inComponent(() => useCard(ref(null), () => {}))
  const seen = []
  for (const message of ['一', '二', '三', '四']) {
    shell.message('notification.custom.render', { id: '1', message, icon: 'http://127.0.0.1/slow.png' })
    await vi.advanceTimersByTimeAsync(300)
    await nextTick()
    seen.push(card.value?.message)
  }
  expect(seen).toEqual([undefined, '二', '三', '四'])
})
