/*
 * Mounts the settings menu with the real page routes and a fake shell, then speaks to it as the
 * rest of the client does: through stores, bus events and shell events. The tests look at the
 * badges, the settings dialog and the stored list of used applications. Store, storage and shell
 * are made ready before each test, as the menu relies on all three.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import { fakeShell } from '#common/testing/fakeShell'
import { useMainStore, useUserStore } from '#web/base'
import NewSysSetting from '#web/settings/NewSysSetting.vue'
import { createPageRouter } from '../../router'
import SettingMenu from './SettingMenu.vue'

enableAutoUnmount(afterEach)

let shell: ReturnType<typeof fakeShell>
beforeEach(() => {
  setActivePinia(createPinia())
  storage.clear()
  // Both ids go into the storage key of the used applications, `Used_Record_q1_1001`.
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', qz_id: 'q1' } })
  // What the shell answers by channel: the first sets the dialog's `openAtLogin`, the second only
  // has to exist so that its calls can be counted.
  shell = fakeShell({
    'app-getLoginItemSettings': () => ({ openAtLogin: true, openAsHidden: false }),
    'win-restore': () => {},
  })
  vi.stubGlobal('korvane', shell.korvane)
  vi.stubGlobal('renderer', shell.renderer)
})
afterEach(() => void vi.unstubAllGlobals())

const bottomMenuList = [
  { serviceCode: '-6', name: '传输列表', icon: 'icon-nav-transfer' },
  { serviceCode: '-10', name: '云同步', icon: 'icon-file-sync' },
]
async function show() {
  const router = createPageRouter(createMemoryHistory())
  await router.push('/main/schedule')
  return mount(SettingMenu, {
    props: { isStretch: true, bottomMenuList, showTopLine: false },
    global: { plugins: [router] },
  })
}

it('marks files on their way, and counts those that could not be synchronised', async () => {
  const menu = await show()
  const marks = () => menu.findAll('.menu-badge').map(badge => badge.text())
  expect(marks()).toEqual([])
  useMainStore().update_transfer_count(2)
  // 100 is one more than the badge writes out, so dots are expected.
  useMainStore().update_sync_data({ errorCount: 100, state: '' })
  await flushPromises()
  expect(marks()).toEqual(['', '...'])
})

it('opens the settings for other screens and for the system’s menu, at the place that they name', async () => {
  const menu = await show()
  const main = useMainStore()
  // Registers an entry for the current route, so that there is one to become active again, as
  // `main:x`, when the dialog closes.
  main.update_menuRegistry({ navOutList: [{ serviceCode: 'x', name: '', routePath: '/main/schedule' }] })
  const dialog = () => menu.findComponent(NewSysSetting)

  $eventbus.$emit('openSettingDialog')
  await flushPromises()
  expect(dialog().props()).toMatchObject({ openAtLogin: true, anchorParams: undefined })
  // The open dialog has to follow the change: its prop goes from true to false without being
  // opened anew.
  $eventbus.$emit('setOpenAtLogin', false)
  await flushPromises()
  expect(dialog().props('openAtLogin')).toBe(false)
  $eventbus.$emit('closeSysSetDialog')
  await flushPromises()
  expect([dialog().exists(), main.activeMenuState.key]).toEqual([false, 'main:x'])

  const place = { isAutoAnchor: true, index: 5 }
  shell.emit('app-system-settings', place)
  await flushPromises()
  expect(dialog().props('anchorParams')).toEqual(place)
  menu.unmount()
  shell.emit('app-system-settings')
  // Two shell requests but one restore: the second came after the unmount, when nobody may listen
  // any more.
  expect(shell.calls.filter(({ name }) => name === 'win-restore')).toHaveLength(1)
})

it('keeps the twelve applications that were opened last, for the search', async () => {
  await show()
  const heard = vi.fn()
  $eventbus.$on('onUpdataRecentUsedIdList', heard)
  // A value that is no list must not stop the recording; the list starts afresh.
  storage.set('Used_Record_q1_1001', 'broken')
  // Thirteen letters push out `a`, the oldest. The second `c` then moves to the front instead of
  // standing twice, which gives c, m, l and so on down to d, b.
  for (const id of [...'abcdefghijklm', 'c', '']) $eventbus.$emit('onSaveUsedRecord', id)
  const ids = [...'cmlkjihgfedb']
  expect(storage.get('Used_Record_q1_1001')).toEqual(ids)
  expect(heard).toHaveBeenLastCalledWith(ids)
  // The bus outlives the test, so the listener has to be taken off by hand.
  $eventbus.$off('onUpdataRecentUsedIdList', heard)
})
