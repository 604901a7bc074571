import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { SpaceRecord } from '#common/records'
import { useUserStore } from '#web/base'
import { readIdentities } from './identities'
import SpaceList from './SpaceList.vue'

enableAutoUnmount(afterEach)
beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().update_userinfo({ userInfo: { qz_id: '1' } })
})

const space = (id: string, name: string, identities: string[] = []): SpaceRecord => ({
  id,
  name,
  tenantId: `t${id}`,
  identityList: identities.map((name, index) => ({ id: `${id}-${index}`, name, current: index ? 0 : 1 })),
})
const others = ['2', '3', '4', '5', '6'].map(id => space(id, `Other ${id}`))
const spaces = [
  space('1', 'R&D <b> a.b'),
  space('7', 'Amber', ['Nurse', 'Doctor']),
  ...others,
  space('8', 'Azure', ['Doctor a.b']),
]

function open(spaceList = spaces) {
  const view = mount(SpaceList, { props: { spaceList, visible: true }, attachTo: document.body })
  return {
    view,
    names: () => view.findAll('.name').map(name => name.text()),
    marked: () => view.findAll('mark').map(mark => mark.text()),
    choose: (name: string) =>
      view
        .findAll('.row')
        .find(row => row.text().includes(name))!
        .trigger('click'),
  }
}

it('finds spaces and identities by any part of their names, taken literally', async () => {
  const { view, names, marked } = open()
  const all = names()
  for (const [keyword, found, marks] of [
    [' a.b ', ['R&D <b> a.b', 'Azure', 'Doctor a.b'], ['a.b', 'a.b']],
    ['a', ['R&D <b> a.b', 'Amber', 'Nurse', 'Doctor', 'Azure', 'Doctor a.b'], ['a', 'A', 'A', 'a']],
    ['DOCTOR', ['Amber', 'Doctor', 'Azure', 'Doctor a.b'], ['Doctor', 'Doctor']],
    ['amp', [], []],
  ] as const) {
    await view.find('input').setValue(keyword)
    expect([keyword, names(), marked()]).toEqual([keyword, found, marks])
  }
  expect(view.text()).toBe('暂无搜索内容')

  await view.setProps({ visible: false })
  await view.setProps({ visible: true })
  expect([names(), view.find('input').element.value]).toEqual([all, ''])
  await view.setProps({ spaceList: spaces.slice(1) })
  expect(view.find('input').exists()).toBe(false)
})

it('tells what was chosen, and nothing when that is in use already', async () => {
  const { view, choose } = open()
  for (const name of ['R&D', 'Nurse', 'Doctor', 'Amber']) await choose(name)
  useUserStore().update_userinfo({ userInfo: { qz_id: '1', identityId: 'x' } })
  await choose('R&D')
  const chosen = view.emitted<[SpaceRecord]>('switchSpace')!.map(([{ id, identity }]) => [id, identity])
  expect(chosen).toEqual([
    ['7', '7-1'],
    ['7', undefined],
    ['1', undefined],
  ])
})

it('says while the user is in the search box', async () => {
  const { view } = open()
  const input = view.find('input')
  input.element.focus()
  await input.trigger('compositionstart')
  input.element.blur()
  await input.trigger('compositionend')
  expect(view.emitted('search-state-change')).toEqual([[true], [false]])
})

it('keeps every digit of an identity', () => {
  const reply =
    '{"code":200,"data":{"t1":[{"id" : 1234567890123456789,"name":"A","current":1,"userType":2}]}}'
  expect(readIdentities(reply).t1).toMatchObject([{ id: '1234567890123456789', current: 1, userType: 2 }])
  for (const other of ['<html>', '{"code":5,"data":{"t1":[{}]}}']) expect(readIdentities(other)).toEqual({})
})
