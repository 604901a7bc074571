// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import { ServiceError } from '#http'
import type { KWIMChat } from '#im/client'
import { messageStage } from '../testing/messageStage'
import { openRelay } from './openRelay'
import { type Relay, blankRelay, relayOfText } from './relayRecords'
import RelayDialog from './RelayDialog.vue'
import { useRelay } from './useRelay'

test('makes rows of numbered lines, and of the rest a title and a description', () => {
  messageStage()
  const made = (text: string) => {
    const { title, solitaireList, description } = relayOfText(text, 'g1')
    return [title, solitaireList.map(({ content }) => content), description]
  }
  // The mark after a number may be a dot or a bar. "孙雨桐\n自带球拍\n" is the last piece, so it is cut
  // after its first line, and the rest becomes the description without its outer line breaks.
  expect(made('周五羽毛球\n1. 赵六\n2| 孙雨桐\n自带球拍\n')).toEqual([
    '#接龙周五羽毛球',
    ['赵六', '孙雨桐'],
    '自带球拍',
  ])
  // A row needs a line break before its number, so the leading "1. 赵六" stays in the title. A piece
  // before the last keeps its inner line break, as "一\n二" does.
  expect(made('1. 赵六\n2、一\n二\n3，三')).toEqual(['#接龙1. 赵六', ['一\n二', '三'], ''])
  for (const bare of ['接龙', ' #接龙 ']) expect(made(bare)).toEqual(['#接龙', ['张三 '], ''])
  // The 12 has no mark after it, so nothing is split and both lines go into the title.
  expect(made('共\n12 人')).toEqual(['#接龙共\n12 人', ['张三 '], ''])
  // The lookbehind in the pattern lets a match begin only at the first of many line breaks.
  // Without it the text with no number would be tried anew from each of the 150,000, some ten
  // billion steps in all.
  expect(made(`共${'\n'.repeat(150_000)}1. 李四`)).toEqual(['#接龙共', ['李四'], ''])
  expect(made(`共${'\n'.repeat(150_000)}李四`)[1]).toEqual(['张三 '])
})

/**
 * By default the load answers at once, so a test can write in the rows straight away. The other
 * two calls stay open until a test calls their success or error itself.
 */
function stage(
  given: Relay,
  answer?: unknown,
  load: KWIMChat['loadSolitaire'] = ({ success }) => success?.(answer),
) {
  const { answers } = messageStage()
  const create = vi.fn<KWIMChat['createSolitaire']>()
  const submitRows = vi.fn<KWIMChat['submitSolitaireRows']>()
  Object.assign(answers.chat, {
    loadSolitaire: load,
    createSolitaire: create,
    submitSolitaireRows: submitRows,
  })
  const closed = vi.fn()
  // The scope stands in for a component, since useRelay registers a dispose handler and needs an
  // owner for it.
  const form = effectScope().run(() => useRelay(given, closed))!
  const write = (index: number, content: string) => {
    // The row has to be taken from the reactive list, because onInput compares it by identity with
    // the last one.
    const row = form.relay.solitaireList[index]!
    row.content = content
    form.onInput(row)
  }
  return { ...form, create, submitRows, closed, write }
}

test('sends what the user has changed of his own rows, and nothing else', () => {
  messageStage()
  const me = KWIMCache.chat.getUserNode()
  const row = (id: string, creator: string) => ({ id, creator, content: id })
  const relay = { ...blankRelay('g1'), solitaireId: 's1', solitaireList: [] }
  const form = stage(relay, { ...relay, solitaireList: [row('a', me), row('b', 'other'), row('c', me)] })
  expect(form.canSend.value).toBe(false)

  // The blank row stays because it is the last one, but it already counts as removed: one removal
  // out of three known rows leaves something to send.
  form.write(2, ' ')
  expect(form.relay.solitaireList).toHaveLength(3)
  expect(form.canSend.value).toBe(true)
  form.write(2, 'c')
  expect(form.canSend.value).toBe(false)

  form.write(2, '丙')
  // This row is not the last, so emptying it drops it from the list and its id ends up in
  // removeList. The new row holds the user's name and a blank, which is text enough to be sent.
  form.write(0, '')
  form.addRow()
  form.submit()
  // The first call is still unanswered, so canSend is false and this one does nothing.
  form.submit()
  expect(form.submitRows).toHaveBeenCalledOnce()
  expect(form.submitRows.mock.lastCall![0]).toMatchObject({
    solitaireId: 's1',
    addList: [{ content: '张三 ' }],
    updateList: [{ id: 'c', content: '丙' }],
    removeList: ['a'],
  })
})

test('makes one list however often it has to be sent', async () => {
  messageStage()
  const form = stage(blankRelay('g1'))
  form.submit()
  form.create.mock.lastCall![0].error?.('网络异常')
  // The rejection has to reach the catch block first; until then the form counts as sending and
  // would ignore the second submit.
  await flushPromises()
  expect(document.body.textContent).toContain('网络异常')
  expect(form.closed).not.toHaveBeenCalled()
  form.submit()
  const [first, second] = form.create.mock.calls.map(([{ solitaireId }]) => solitaireId)
  expect(first).toBe(second)
  form.create.mock.lastCall![0].success?.(undefined)
  await flushPromises()
  expect(form.closed).toHaveBeenCalledOnce()
})

test('begins a list anew only when the service no longer has it', () => {
  const load = vi.fn<KWIMChat['loadSolitaire']>()
  const form = stage({ ...blankRelay('g1'), solitaireId: 's1' }, undefined, load)
  const fail = (status?: number) =>
    load.mock.lastCall![0].error?.(new ServiceError({ code: 'x', message: '忙', response: { status } }))
  fail()
  // There is now a row to send, so it is the unfinished loading alone that keeps canSend false.
  form.addRow()
  expect([form.isLoading.value, form.isCreated.value, form.canSend.value]).toEqual([true, false, false])
  fail(404)
  expect([form.isLoading.value, form.isCreated.value]).toEqual([false, true])
})

test('has the keys from the start, and asks before it closes only when something was written', async () => {
  const { answers } = messageStage()
  const load = vi.fn<KWIMChat['loadSolitaire']>()
  Object.assign(answers.chat, { loadSolitaire: load })
  const given = { ...blankRelay('g1'), solitaireId: 's1' }
  const focused = () => document.activeElement
  const dialog = mount(RelayDialog, { attachTo: document.body, props: { given } })
  await flushPromises()
  expect(focused()?.matches('[role=dialog]')).toBe(true)
  load.mock.lastCall![0].success?.({ solitaireList: [{ id: 'a', creator: 'other', content: '李四' }] })
  await flushPromises()
  expect(focused()?.matches('[role=dialog] button')).toBe(true)
  const escape = () => $eventbus.$emit('dialogOnKeyDown', 27)
  escape()
  // Nothing was written, so it closes without a question. The test does not unmount it on this
  // event and can go on with the same dialog.
  expect(dialog.emitted('close')).toHaveLength(1)

  document.querySelector<HTMLElement>('[role=dialog] .add')!.click()
  await flushPromises()
  escape()
  await flushPromises()
  // There is still just the one close event from before, carrying no arguments; the second Escape
  // opened the question instead.
  expect([dialog.emitted('close'), focused()?.matches('[role=alertdialog] button')]).toEqual([[[]], true])
  escape()
  dialog.unmount()
})

test('joins a list in no other group than the one where it stands', async () => {
  const { message, answers } = messageStage()
  const rows = [{ id: 'a', creator: 'other', content: '李四' }]
  const load = vi.fn<KWIMChat['loadSolitaire']>(({ success }) =>
    success?.({ groupId: 'g2', solitaireList: rows }),
  )
  const submitRows = vi.fn<KWIMChat['submitSolitaireRows']>()
  const create = vi.fn<KWIMChat['createSolitaire']>()
  Object.assign(answers.chat, {
    loadSolitaire: load,
    submitSolitaireRows: submitRows,
    createSolitaire: create,
  })
  const customData = { isSolitaire: true, groupId: 'g2', solitaireId: 's2', title: '聚餐' }
  openRelay(message('theirsInGroup', { extend: { customData } }))
  await flushPromises()
  // The group asked for is the one where the message stands, not the g2 that its data names.
  expect(load.mock.lastCall![0]).toMatchObject({ groupId: 'g1', solitaireId: 's2' })
  const dialog = document.querySelector('[role=dialog]')!
  // The answer names g2, so its rows are dropped and the list counts as not yet created. That is
  // why submitting calls createSolitaire.
  expect(dialog.textContent).not.toContain('李四')
  dialog.querySelector<HTMLElement>('.add')!.click()
  await flushPromises()
  dialog.querySelector<HTMLElement>('[type=submit]')!.click()
  await flushPromises()
  expect(submitRows).not.toHaveBeenCalled()
  expect(create.mock.lastCall?.[0]).toMatchObject({ groupId: 'g1', title: '聚餐' })
})
