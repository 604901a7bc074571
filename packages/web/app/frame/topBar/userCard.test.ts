/*
 * Mounts the user's card with the services replaced by mocks, and checks what it shows, what it
 * opens and when it asks to be closed. The tests share the two spaces, the identities and the
 * mocks; the replies are put together at the time of the request, so a test changes them before it
 * calls open. The rows of the card are found by a part of their text.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import type { SpaceRecord } from '#common/records'
import { ServiceError, serviceApi } from '#http'
import type { SpaceEntry } from '#http/common'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useUserStore } from '#web/base'
import OwnStatus from './OwnStatus.vue'
import UserCard from './UserCard.vue'

// The cards are attached to the page, and one left behind would still be there for the clicks of
// the next test.
enableAutoUnmount(afterEach)

const space: SpaceEntry = { qzId: 7, qzName: '星河', ytenantId: 't7', plovikType: 0, qzRoleType: 8 }
const other: SpaceEntry = { qzId: 8, qzName: '蓝海', ytenantId: 't8' }
let identities: object[]
/**
 * The reply holds the object itself and no copy, so a test can change the space by assigning to
 * it.
 */
const getQzList = vi.spyOn(serviceApi.common, 'getQzList').mockImplementation(async () => [space, other])
vi.spyOn(serviceApi.common, 'getIdentityList').mockImplementation(async () =>
  JSON.stringify({ code: 200, data: { t7: identities } }),
)
const switched = vi.fn<(space: SpaceRecord) => void>()
const opened = vi.fn()
pageActions.switchSpace.ownedBy(async () => switched)
pageActions.openLink.ownedBy(async () => opened)

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  identities = []
  // The name of the space is outdated on purpose: the card has to replace it by the one from the
  // service.
  const userInfo = { member_id: '1001', name: '张三', tenant_id: 't7', qz_id: '7', qz_name: '旧名' }
  useUserStore().update_userinfo({ userInfo })
})

async function open() {
  const props = { value: true, isDisplayPortraitPendant: false, isMac: false }
  const card = mount(UserCard, { props, attachTo: document.body })
  await flushPromises()
  return {
    card,
    row: (text: string) => card.findAll('.row').find(row => row.text().includes(text))!,
  }
}

// An identity marked as current goes before the name of the space, with its type in brackets if it
// has one. Without a current one the space is named.
it.each([
  [[], '星河'],
  [[{ id: 1, name: '顾问', current: 1, userTypeName: '外部' }], '顾问(外部)'],
  [[{ id: 1, name: '顾问', current: 1 }], '顾问'],
  [[{ id: 1, name: '顾问', current: 0 }], '星河'],
])('says as whom the member is there: %j', async (given, name) => {
  identities = given
  const { card } = await open()
  expect(card.get('.tenant').text()).toBe(name)
  // The store gets the name of the space even where the card shows an identity.
  expect(useUserStore().userInfo.qz_name).toBe('星河')
})

it('shows the spaces while the pointer is there, and goes to the one that was chosen', async () => {
  const { card, row } = await open()
  // From here on time passes through isShown alone, so the delay can be measured to the
  // millisecond.
  vi.useFakeTimers()
  const isShown = async (after: number) => {
    await vi.advanceTimersByTimeAsync(after)
    return card.find('.space-list').exists()
  }
  await row('当前企业').trigger('click')
  // The calls run in order: 299 ms are too few, and one more completes the 300 of the fly-out.
  expect([await isShown(299), await isShown(1)]).toEqual([false, true])
  await row('当前企业').trigger('mouseleave')
  // After 200 of the 300 ms the pointer reaches the list. That has to cancel the closing, which
  // would otherwise come 100 ms later.
  await isShown(200)
  await card.get('.spaces').trigger('mouseenter')
  expect(await isShown(1000)).toBe(true)

  await card
    .findAll('.space-list button')
    .find(button => button.text() === '蓝海')!
    .trigger('click')
  // The choice closes the list with the same delay.
  expect(await isShown(300)).toBe(false)
  vi.useRealTimers()
  expect(card.emitted('input')).toEqual([[false]])
  expect(switched).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: '8', tenantId: 't8', doubleCheckFlag: true }),
  )
})

it('keeps the spaces at hand while the service does not answer', async () => {
  KWIMCache.getDigestManager().updateSpaceCache([{ id: '7', name: '星河', tenantId: 't7' }])
  // Fails once, so later tests get the usual reply again; the name has to come from the cached
  // space.
  getQzList.mockResolvedValueOnce(new ServiceError({ code: 'ERR_NETWORK', message: '' }))
  const { card, row } = await open()
  await row('当前企业').trigger('click')
  await vi.waitFor(() => expect(card.findAll('.space-list .name').map(name => name.text())).toEqual(['星河']))
})

// The query needs role 8 and a product line other than '0'. A missing line counts as another one,
// since it becomes 'undefined' as text, and the role may be text too.
it.each([
  [0, 8, ''],
  [1, 8, '?productline=pentra'],
  [undefined, '8', '?productline=pentra'],
  [1, 3, ''],
])('opens the help of product line %s for role %s', async (plovikType, qzRoleType, query) => {
  Object.assign(space, { plovikType, qzRoleType })
  // The mock is shared by the cases, and their calls would add up.
  opened.mockClear()
  const { card, row } = await open()
  await row('帮助中心').trigger('click')
  await vi.waitFor(() => expect(opened).toHaveBeenCalledTimes(1))
  const url = `${appConfig.dovHost}/ombra-hc-client/zul-wh/client/index.html#${query}`
  expect(opened).toHaveBeenCalledWith({ url })
  // The card stays open behind the help.
  expect(card.emitted('input')).toBeUndefined()
})

it('says in the new language what the member is doing, also who has no chat with himself', async () => {
  vi.spyOn(serviceApi.workStatus, 'getActualWorkStatus').mockImplementation(async ids =>
    ids.map(memberId => ({ memberId, description: 'Focusing' })),
  )
  // No chat with the member himself is set up, so the status has to reach the roster record
  // without one.
  mount(OwnStatus, { props: { isPickerShown: false } })
  $eventbus.$emit('changeLanguages')
  await flushPromises()
  expect(KWIMCache.getRosterManager().get('1001')?.workStatus?.description).toBe('Focusing')
})

it('closes by a click elsewhere, and before it signs the member out', async () => {
  // Set before the card is mounted, because it replaces all that the page holds.
  document.body.innerHTML = '<p class="elsewhere"></p><p class="choose-ownness"></p>'
  const click = (mark: string) => document.querySelector<HTMLElement>(mark)!.click()
  const { card, row } = await open()
  // Clicks on this mark and on the card itself do not count as elsewhere.
  click('.choose-ownness')
  click('.user-card')
  expect(card.emitted('input')).toBeUndefined()
  click('.elsewhere')
  expect(card.emitted('input')).toEqual([[false]])

  const logout = vi.fn()
  $eventbus.$on('logout', logout)
  await row('退出登录').trigger('click')
  // The events add up: the first [false] is from the click elsewhere, the second from signing out.
  // The logout event comes once and carries nothing.
  expect([card.emitted('input'), logout.mock.calls]).toEqual([[[false], [false]], [[]]])
})
