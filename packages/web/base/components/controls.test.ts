import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { $eventbus } from '#common/eventbus'
import FsInput from './input/FsInput.vue'
import FsLoading from './loading/FsLoading.vue'
import NoData from './no-data/NoData.vue'
import FsRadio from './radio/FsRadio.vue'
import Tabs from './tabs/Tabs.vue'
import VirtualList from './virtualList/VirtualList.vue'

it('FsInput tells each change but no letters that become a word, and commits on Enter but not on the Enter that takes one', async () => {
  const field = mount(FsInput)
  const text = field.get('input')
  expect(field.find('button').exists()).toBe(false)
  for (const typed of ['a', 'ab', 'abc']) await text.setValue(typed)
  await text.trigger('keydown', { key: 'Enter', isComposing: true })
  expect(field.emitted('commit')).toBeUndefined()
  await text.trigger('keydown', { key: 'Enter' })
  expect(field.emitted('commit')).toEqual([['abc']])
  await field.get('button').trigger('click')
  expect(field.emitted('input')).toEqual([['a'], ['ab'], ['abc'], ['']])
  expect(text.element.value).toBe('')

  const spelling = ['compositionstart', 'ni', 'ni hao', '你好', 'compositionend']
  for (const step of spelling) {
    if (step.startsWith('compositi')) await text.trigger(step)
    else await text.setValue(step)
  }
  expect(field.emitted('input')!.slice(4)).toEqual([['你好']])

  const escapes = vi.fn()
  field.element.addEventListener('keydown', escapes)
  await text.setValue('d')
  await text.trigger('keydown', { key: 'Escape' })
  expect([text.element.value, escapes.mock.calls.length]).toEqual(['', 0])
  await text.trigger('keydown', { key: 'Escape' })
  expect(escapes).toHaveBeenCalledOnce()
})

it('FsRadio moves its mark with a choice and with its owner, and can forbid the first one', async () => {
  const radioList = [
    { id: 1, name: '内部群' },
    { id: 2, name: '协作群' },
  ]
  const group = mount(FsRadio, { props: { radioList, value: 1, isInGroupTemp: false } })
  const marks = () => group.findAll('input').map(({ element }) => element.checked)
  expect(group.get('input').element.disabled).toBe(true)
  expect(marks()).toEqual([true, false])
  await group.findAll('input')[1]!.setValue()
  expect(group.emitted('input')).toEqual([[2]])
  await group.setProps({ value: 2 })
  await group.setProps({ value: 1, isInGroupTemp: true })
  expect(marks()).toEqual([true, false])
  expect(group.get('input').element.disabled).toBe(false)
})

it('Tabs report the key field of the clicked item, unless they are fixed', async () => {
  const tabList = [
    { id: 'a', name: '全部' },
    { id: 'b', name: '文件' },
  ]
  const tabs = mount(Tabs, { props: { tabList, value: 'a', tabKey: 'id' } })
  expect(tabs.findAll('[aria-selected=true]').map(tab => tab.text())).toEqual(['全部'])
  await tabs.findAll('button')[1]!.trigger('click')
  await tabs.setProps({ changeDisabled: true })
  await tabs.findAll('button')[1]!.trigger('click')
  expect(tabs.emitted('input')).toEqual([['b']])
  expect(tabs.emitted('tab-click')).toEqual([[tabList[1], 1]])
})

it('NoData offers to fill an empty group of conversations', async () => {
  const panel = mount(NoData, { props: { text: '暂无数据' } })
  expect(panel.find('button').exists()).toBe(false)
  const add = vi.fn()
  $eventbus.$on('addCustomSessions', add)
  await panel.setProps({ eventData: { event: 'addCustomSessions', id: '7', name: '重点' } })
  await panel.get('button').trigger('click')
  $eventbus.$off('addCustomSessions', add)
  expect(add).toHaveBeenCalledWith(true, '7', '重点', [])
})

it('FsLoading draws the circle for a kind that it does not know', () => {
  const { element } = mount(FsLoading, { props: { type: 'nothing' } })
  expect(element.querySelectorAll('.circle i')).toHaveLength(4)
})

it('VirtualList draws the screen with one before and after', async () => {
  const items = Array.from({ length: 1000 }, (_, id) => ({ id }))
  const list = mount(VirtualList, {
    props: { items, itemHeight: 40 },
    slots: { default: ({ index }: { index: number }) => String(index) },
  })
  const rows = () => list.findAll('.row').map(row => Number(row.text()))
  const range = () => [rows()[0], rows().at(-1)]
  async function scrollTo(top: number) {
    list.element.scrollTop = top
    await list.trigger('scroll')
  }
  expect(range()).toEqual([0, 10])
  await vi.waitFor(() => expect(range()).toEqual([0, 19]))
  await scrollTo(4000)
  expect(range()).toEqual([90, 119])
  await scrollTo(980 * 40)
  expect(range()).toEqual([970, 999])

  list.element.scrollTop = 0
  await list.setProps({ items: items.slice(0, 5) })
  await nextTick()
  expect(range()).toEqual([0, 4])
})
