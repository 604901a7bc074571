/*
 * Checks where the keyboard focus goes when a decided row disappears while a dialog is open. Rows
 * gives useNextButton the ids and the box, and notes a click in the capture phase. The test then
 * opens the dialog, takes the row away and closes the dialog, in that order, before it looks at
 * the focus.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { ref } from 'vue'
import { FsDialog } from '#web/base'
import { useNextButton } from './useNextButton'

/** Rows with the buttons of to-dos, and the dialog that waits for a decision. */
const isWaiting = ref(false)
const Rows = {
  components: { FsDialog },
  props: ['ids'],
  setup(props: { ids: string[] }) {
    let box: HTMLElement | null = null
    const notePress = useNextButton(
      () => props.ids.map(id => ({ id })),
      () => box,
    )
    return { notePress, isWaiting, take: (element: HTMLElement) => void (box = element) }
  },
  template: `<div :ref="take" @click.capture="notePress"><p v-for="id in ids" :key="id" :data-row="id">
    <span class="actions"><button>退回</button><button :id="id">同意</button></span></p></div>
    <FsDialog :value="isWaiting" is-custom :enable-hide="false"><i /></FsDialog>`,
}

// A click with detail 0 comes from the keyboard, one with 1 from the mouse. When b goes from a, b,
// c and d, c follows; when it goes from a and b, only a is left.
it.each([
  ['the next row', ['a', 'b', 'c', 'd'], 'b', 0, 'c'],
  ['the last one left', ['a', 'b'], 'b', 0, 'a'],
  ['nothing after a press by mouse', ['a', 'b'], 'a', 1, ''],
])('leads on to %s once a decision is carried out', async (_name, ids, decided, detail, focused) => {
  const view = mount(Rows, { props: { ids }, attachTo: document.body })
  const button = document.getElementById(decided)!
  button.focus()
  button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  isWaiting.value = true
  await flushPromises()
  await view.setProps({ ids: ids.filter(id => id !== decided) })
  // the list is read again meanwhile
  await view.setProps({ ids: ids.filter(id => id !== decided) })
  isWaiting.value = false
  await flushPromises()
  expect(document.activeElement!.id).toBe(focused)
  view.unmount()
})
