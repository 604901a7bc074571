/*
 * Mounts the rows for people, departments and groups with real stores and compares what a reader
 * would see of them as plain text. A click on a person's row is then followed through the name
 * card to the event that opens a conversation. Pinia and the test cache are made anew before each
 * test, since the rows are mounted without stores of their own.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Component } from 'vue'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { createTestCache } from '#im/cache/testing/testCache'
import GroupListModule from './GroupListModule.vue'
import ListModule from './ListModule.vue'
import MemberModule from './MemberModule.vue'

enableAutoUnmount(afterEach)
beforeEach(() => {
  setActivePinia(createPinia())
  createTestCache()
})

const stubs = { FsAvatar: true, FsAvatarRoster: true }
const show = (row: Component, props: object) => mount(row, { props, global: { stubs } })
/**
 * All whitespace goes, so the expected texts do not depend on how the templates are indented.
 */
const textOf = (row: Component, props: object) => show(row, props).text().replace(/\s+/g, '')

it('says what somebody or something is', () => {
  const person = { id: 1, name: 'Ann' }
  const department = { id: 7, name: '研发', isShowCount: true }
  const group = { id: 'g', name: '周会', num: 9 }
  // A second job shows only together with a duty: isMainJob 0 gives 兼工程师 with one, and the bare
  // name without. The label type may be a number or a string, and 3 has no name in groupLabel, so
  // nothing follows the count. For superFlag 1 the super group label stands in place of ISP, and
  // isShowCount false takes away the label along with the count.
  const cases: [row: Component, props: object, text: string][] = [
    [MemberModule, { ...person, isMainJob: 0, isPrincipal: 0, duty: '工程师' }, 'Ann兼工程师'],
    [MemberModule, { ...person, isMainJob: 0, isPrincipal: 1 }, 'Ann'],
    [MemberModule, { ...person, isMainJob: 0 }, 'Ann'],
    [MemberModule, { ...person, role: 'owner' }, '群主Ann'],
    [MemberModule, { ...person, role: 'admin' }, '管理员Ann'],
    [MemberModule, { ...person, agent: true }, 'Ann智能体'],
    [ListModule, { ...department, num: 3, myDept: true }, '研发兼职部门(3)'],
    [ListModule, { ...department, myDept: true, isMyOrg: true, isMain: 1 }, '研发主职部门主职组织'],
    [ListModule, { ...department, num: 3, isShowCount: false }, '研发'],
    [GroupListModule, { ...group, labelType: 2 }, '周会9人ISP'],
    [GroupListModule, { ...group, labelType: '1' }, '周会9人商机'],
    [GroupListModule, { ...group, labelType: 3 }, '周会9人'],
    [GroupListModule, { ...group, labelType: 2, superFlag: 1 }, '周会9人超级群'],
    [GroupListModule, { ...group, labelType: 2, isShowCount: false }, '周会'],
  ]
  for (const [row, props, text] of cases) expect(textOf(row, props)).toBe(text)
})

it('shows the card, from which one writes to the person', async () => {
  const opened = vi.fn()
  const end = $eventbus.hear({ goToMessage: opened })
  // The callback runs at once, as if the user had chosen on the card to write to the person.
  const showCard = vi.spyOn(pageActions, 'showNameCard').mockImplementation(async ({ callback }) => {
    callback?.({ id: '5', type: 'chat' })
    return { close() {} }
  })
  await show(MemberModule, { id: 5, vltUserId: 'u5', qzId: 81, name: 'Eve' }).get('button').trigger('click')
  // The row has the numbers 5 and 81; openPerson hands them on as strings.
  expect(showCard).toHaveBeenCalledWith(expect.objectContaining({ id: '5', vltUserId: 'u5', qzId: '81' }))
  expect(opened).toHaveBeenCalledWith({ id: '5', type: 'chat', stick: true })
  end()
})
