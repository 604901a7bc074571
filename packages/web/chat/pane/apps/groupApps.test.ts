/*
 * Checks the bar of group applications: which group's list it shows, and how an entry opens. The
 * list request is mocked and never answers by itself; `answer` calls the callback of a recorded
 * request, so a test decides when and in which order the groups get their lists.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import * as callbacks from '#http/callbacks/groupTools'
import { KWIMCache } from '#im/cache'
import { useCooperStore, useUserStore } from '#web/base'
import { messageStage } from '#web/message/testing/messageStage'
import GroupApps from './GroupApps.vue'

// Only the list request is replaced; the module's other exports stay real.
vi.mock(import('#http/callbacks/groupTools'), async original => ({
  ...(await original()),
  getGroupAppList: vi.fn(),
}))
const asked = vi.mocked(callbacks.getGroupAppList)

beforeEach(() => {
  messageStage()
  asked.mockClear()
  Object.assign(useUserStore().userSetting, { aiEnhance: true, digestAiOpen: true })
})

const groupOf = (gid: string) => KWIMCache.getGroupManager().updateCache({ id: `group_7_${gid}`, name: gid })!
const place = (gid: string) => ({ id: `group_7_${gid}`, entity: groupOf(gid), entityType: 1 })
const show = (gid: string) => mount(GroupApps, { props: { ...place(gid), hasManyUnread: false } })

/**
 * Each entry gets an address with placeholders, and the one named 别处 a different `site`, which
 * must keep it out of the bar.
 */
async function answer(gid: string, ...names: string[]) {
  const groupAppList = names.map(appName => ({
    appName,
    serviceCode: appName,
    site: appName === '别处' ? 2 : 1,
    pcOpenType: 4,
    openUrl: 'https://a.example/?s=${serviceCode}&p=${productId}&x=${x}',
    width: 500,
  }))
  asked.mock.calls.find(([{ groupId }]) => groupId === gid)?.[0].success?.({ groupAppList })
  await flushPromises()
}

it('shows each group its own applications, whenever the answers come, and at once with the next visit', async () => {
  const bar = show('61')
  const names = () => bar.findAll('button').map(button => button.text())
  // The bar has moved on to 62 before the answer for 61 comes. That answer may not show now, but
  // it is kept: on the return to 61 its button is there without a new answer.
  await bar.setProps(place('62'))
  await answer('61', '投票')
  expect(names()).toEqual(['今日消息生成摘要'])
  await answer('62', '日历', '别处')
  expect(names()).toEqual(['今日消息生成摘要', '日历'])
  await bar.setProps({ ...place('61'), hasManyUnread: true })
  expect(names()).toEqual(['未读消息生成摘要', '投票'])
  useUserStore().userSetting.aiEnhance = false
  await nextTick()
  expect(names()).toEqual(['投票'])
})

it('opens an application beside the chat with what the group has booked, and for a command only what is there', async () => {
  const launch = vi.fn(({ url, onSideBarOpen }) => onSideBarOpen(url))
  pageActions.launchApp.ownedBy(async () => launch)
  const light = vi.fn()
  $eventbus.$on('openLightApp', light)
  const services = [{ serviceCode: 'A' }, { serviceCode: 'B' }]
  useCooperStore().update_cooper({ gid: 'group_7_63', groupServiceList: services })
  const bar = show('63')
  await answer('63', '日历')
  bar.vm.openPreGroupApp({ serviceCode: '投票' })
  expect(document.body.textContent).toContain('当前群内隐藏或删除了该群应用，无法打开')
  bar.vm.openPreGroupApp({ serviceCode: '日历' })
  await flushPromises()
  // The two booked codes are joined. No product line is booked and `x` is not a known name, so
  // both placeholders stay as they are.
  const url = 'https://a.example/?s=A,B&p=${productId}&x=${x}'
  expect(bar.emitted('openRightWebview')).toEqual([[{ url, width: 500 }]])
  // The address for 63 comes once more after the change to 64 and must not open anything there.
  await bar.setProps(place('64'))
  // the address has taken its time
  launch.mock.lastCall![0].onSideBarOpen(url)
  expect(bar.emitted('openRightWebview')).toHaveLength(1)

  await bar.setProps({ appMeta: { isAutoOpen: true, openUrl: '#la@report?day=1' } })
  expect(light.mock.calls).toMatchObject([[{ openType: 'slide', sourceId: 'report', param: { day: '1' } }]])
  $eventbus.$off('openLightApp', light)
})
