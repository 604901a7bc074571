import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { defineComponent, nextTick, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { confirm } from '../confirm/confirm'
import FsCustomDialog from './FsCustomDialog.vue'
import FsDialog from './FsDialog.vue'

const pressEscape = () => $eventbus.$emit('dialogOnKeyDown', 27)
const find = (selector: string) => document.querySelector<HTMLElement>(selector)

let view: ReturnType<typeof mount> | undefined
afterEach(() => {
  view?.unmount()
  document.body.innerHTML = ''
})

/** A page with a button and two dialogs, the second opened from the first. */
function openTwo(lower: object = {}) {
  const shown = { lower: ref(false), upper: ref(false) }
  const Page = defineComponent({
    components: { FsDialog },
    setup: () => ({ ...shown, props: lower }),
    template: `
      <button id="opener" />
      <FsDialog v-model:value="lower" v-bind="props" title="下层"><input id="draft" /></FsDialog>
      <FsDialog v-model:value="upper" title="上层" />`,
  })
  view = mount(Page, { attachTo: document.body, global: { stubs: { teleport: false, transition: true } } })
  return shown
}

describe('Escape and focus', () => {
  it('closes what is on top, and the focus goes in and back', async () => {
    const { lower, upper } = openTwo()
    find('#opener')!.focus()
    lower.value = true
    await flushPromises()
    expect(find('[role=dialog]')!.contains(document.activeElement)).toBe(true)
    find('#draft')!.focus()
    upper.value = true
    await flushPromises()

    pressEscape()
    await nextTick()
    expect([lower.value, upper.value]).toEqual([true, false])
    expect(document.activeElement?.id).toBe('draft')
    pressEscape()
    await nextTick()
    expect(lower.value).toBe(false)
    expect(document.activeElement?.id).toBe('opener')
  })

  it('leaves a dialog alone that only its owner closes, and what lies below it', async () => {
    const { lower, upper } = openTwo({ enableHide: false })
    upper.value = true
    await flushPromises()
    lower.value = true
    await flushPromises()
    pressEscape()
    $eventbus.$emit('hideDialog')
    await nextTick()
    expect([lower.value, upper.value]).toEqual([true, false])
  })

  it('stays open when a double click has opened it', async () => {
    const { lower } = openTwo()
    lower.value = true
    await flushPromises()
    const clickBeside = (detail: number) => {
      for (const type of ['mousedown', 'click'])
        find('[role=dialog] .backdrop')!.dispatchEvent(new MouseEvent(type, { detail, bubbles: true }))
    }
    clickBeside(2)
    expect(lower.value).toBe(true)
    clickBeside(1)
    expect(lower.value).toBe(false)
  })

  it('is for a confirmation before the dialog that raised it', async () => {
    const { lower } = openTwo()
    lower.value = true
    await flushPromises()
    const causes: number[] = []
    confirm({ message: '确定吗？', error: cause => causes.push(cause) })
    await flushPromises()
    pressEscape()
    await flushPromises()
    expect([causes, lower.value]).toEqual([[2], true])
  })

  it('is for a confirmation also while a pop-up below it is open', async () => {
    view = mount({ template: '<i class="el-popper">…</i>' }, { attachTo: document.body })
    const dismissed = vi.fn()
    confirm({ message: '确定吗？', error: dismissed })
    pressEscape()
    expect(dismissed).toHaveBeenCalledOnce()
  })

  it('goes back to the page after one question has led to another', async () => {
    openTwo()
    find('#opener')!.focus()
    confirm({ message: '删除？', btnOkText: '一', success: () => void confirm({ btnOkText: '二' }) })
    for (const answer of ['一', '二']) {
      await flushPromises()
      const ok = [...document.querySelectorAll('button')].find(it => it.textContent?.trim() === answer)!
      ok.focus()
      ok.click()
    }
    await flushPromises()
    expect(document.activeElement?.id).toBe('opener')
  })
})

describe('FsDialog', () => {
  it('tells its owner before it hides, and of clicks inside, even when a handler fails', async () => {
    const told: string[] = []
    view = mount(FsDialog, {
      attachTo: document.body,
      props: {
        value: true,
        onBeforeHide: () => told.push('beforeHide'),
        onBeforeDailogHide() {
          told.push('beforeDailogHide')
          throw new Error('the owner fails')
        },
        onInput: (shown: boolean) => told.push(`input ${shown}`),
      },
      slots: { default: '<p id="content" />' },
    })
    await flushPromises()
    find('#content')!.click()
    find('[role=dialog] .backdrop')!.click()
    expect(told).toEqual(['beforeHide', 'beforeDailogHide', 'input false'])
  })

  it('keeps a text from a click beside it, but no keyword', async () => {
    const { lower } = openTwo()
    lower.value = true
    await flushPromises()
    const write = (text: string) => {
      const field = find('#draft') as HTMLInputElement
      field.focus()
      field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true }))
      field.value = text
      find('[role=dialog] .backdrop')!.click()
      return lower.value
    }
    expect(write('一半')).toBe(true)
    expect(write('')).toBe(false)
    await flushPromises()
    lower.value = true
    await flushPromises()
    find('#draft')!.setAttribute('role', 'searchbox')
    expect(write('李四')).toBe(false)
  })

  it('with isCustom shows the slot alone', async () => {
    view = mount(FsDialog, { props: { value: true, isCustom: true }, slots: { default: '<p id="own" />' } })
    await flushPromises()
    expect(find('#own')!.parentElement!.getAttribute('role')).toBe('dialog')
    expect(find('header')).toBeNull()
  })
})

it('FsCustomDialog keeps its content while it is hidden, and does not hear "hideDialog"', async () => {
  view = mount(FsCustomDialog, {
    attachTo: document.body,
    props: { value: true },
    slots: { default: '<input id="typed" />' },
  })
  await flushPromises()
  const field = find('#typed') as HTMLInputElement
  field.value = '写了一半'
  $eventbus.$emit('hideDialog')
  expect(view.emitted('input')).toBeUndefined()
  pressEscape()
  expect(view.emitted('input')).toEqual([[false]])
  await view.setProps({ value: false })
  await view.setProps({ value: true })
  expect(find('#typed')).toBe(field)
})
