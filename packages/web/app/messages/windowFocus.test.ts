/*
 * Checks two composables that answer messages of the desktop shell, against a fake shell whose
 * messages the test sends itself. Each test mounts a composable in an empty component, sends a
 * message and watches the event bus, the page actions or the calls that the shell records. Stores,
 * storage and shell are made anew before each test, and components are unmounted after it.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { storage } from '#common/storage'
import { fakeShell } from '#common/testing/fakeShell'
import { serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { config, connectStore, useUserStore } from '#web/base'
import { useActivityReport } from './activityReport'
import { useWindowFocus } from './windowFocus'

enableAutoUnmount(afterEach)

let shell: ReturnType<typeof fakeShell>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  storage.clear()
  shell = fakeShell()
  vi.stubGlobal('korvane', shell.korvane)
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Runs a composable inside a real component, because its clean-up hangs on a scope that ends at
 * unmount.
 */
const use = (run: () => void) => mount({ setup: () => (run(), () => '') })

it('tells of the return to the window, and makes the tray blink on Windows alone', async () => {
  const tray: string[] = []
  pageActions.clearTrayFlash.ownedBy(async () => async () => void tray.push('rest'))
  pageActions.snapshotUnreadForFlash.ownedBy(async () => async () => void tray.push('watch'))
  const pendants = vi.spyOn(serviceApi.pile, 'getPendantsOfAvatar').mockResolvedValue({})
  const rules = vi.spyOn(serviceApi.contacts, 'allConf').mockResolvedValue({})
  const urged = vi.fn()
  $eventbus.$on('onBedingMsg', urged)
  // The token matters: without it onFocus does not ask for the executive information.
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', vlt_access_token: 'x', qz_id: 'q' } })
  useUserStore().update_user_setting({ newMsgReminder: true })
  const page = use(() => useWindowFocus(() => '1002'))

  const change = async (isWin: boolean) => {
    config.platform.isWin = isWin
    for (const event of ['win-blur', 'win-focus'] as const) shell.message(event)
    await vi.waitFor(() => expect(urged).toHaveBeenLastCalledWith({ oppositeId: '1002' }))
  }
  await change(false)
  // Blur and focus have both been handled here, yet off Windows neither touches the tray.
  expect(tray).toEqual([])
  await change(true)
  await vi.waitFor(() => expect(tray).toEqual(['watch', 'rest']))
  // Two returns to the window lead to one request of each kind, as the second finds the data still
  // fresh.
  await vi.waitFor(() => expect([pendants.mock.calls.length, rules.mock.calls.length]).toEqual([1, 1]))
  config.platform.isWin = false

  page.unmount()
  // After unmounting nobody listens: the count stays at 2, one for each change above.
  shell.message('win-focus')
  expect(urged).toHaveBeenCalledTimes(2)
  $eventbus.$off('onBedingMsg', urged)
})

it('answers the activity monitor with the size of everything that the cache holds', () => {
  const { cache } = createTestCache()
  cache.getRosterManager().updateCache({ id: '1002', name: '李四' })
  Object.assign(shell.korvane, {
    diagnostor: {
      getStorageSize: (name: string) => ({ name, content: '0.10 MB' }),
      getTimerCount: () => ({ name: '定时器数量', content: '9' }),
      sizeof: (list: unknown[]) => `${list.length} K`,
    },
  })
  use(useActivityReport)
  shell.message('taskManager.getDetailInfo', 5)
  const [answer] = shell.calls
  expect(answer).toMatchObject({ way: 'sendTo', name: 'taskManager.getDetailInfoDone' })
  const [to, details] = answer!.args as [number, { name: string }[]]
  expect([to, details.slice(0, 2).map(({ name }) => name)]).toEqual([5, ['localStorage', '定时器数量']])
  // One roster entry was cached, so the count is 1 and the fake sizeof gives '1 K'.
  expect(details).toContainEqual({ name: 'getRosterManager', content: 1, size: '1 K' })
})
