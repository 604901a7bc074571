import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { h, ref } from 'vue'
import FsDialog from './components/dialog/FsDialog.vue'
import { leadAway } from './leadAway'

enableAutoUnmount(afterEach)

/** A dialog with a field, in front of the page. */
async function openDialog() {
  const shown = ref(true)
  mount(
    () =>
      h(FsDialog, { value: shown.value, onInput: now => (shown.value = now) }, () =>
        h('input', { class: 'field' }),
      ),
    { attachTo: document.body },
  )
  await flushPromises()
  const write = (text: string) => {
    const field = document.querySelector<HTMLInputElement>('.field')!
    field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true, inputType: 'insertFromPaste' }))
    field.value = text
  }
  return { shown, write }
}

const press = async (text: string) => {
  const buttons = [...document.querySelectorAll<HTMLElement>('.confirm-wrapper button')]
  buttons.find(button => button.textContent?.trim() === text)!.click()
  await flushPromises()
}

it('closes what stands before the place that the user is called to', async () => {
  const { shown } = await openDialog()
  const go = vi.fn()
  await leadAway(go)
  expect([shown.value, go.mock.calls.length]).toEqual([false, 1])
})

it('asks before something is lost, and leaves the user there when he wants to stay', async () => {
  const { shown, write } = await openDialog()
  write('周报')
  const go = vi.fn()
  const leaving = leadAway(go)
  await flushPromises()
  await press('取消')
  await leaving
  expect([shown.value, go.mock.calls.length]).toEqual([true, 0])

  const again = leadAway(go)
  await flushPromises()
  await press('确定')
  await again
  expect([shown.value, go.mock.calls.length]).toEqual([false, 1])
})
