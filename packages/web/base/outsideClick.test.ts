import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { useOutsideClick } from './outsideClick'

it('closes a panel by clicks elsewhere on the page alone', async () => {
  const close = vi.fn()
  const shown = ref(false)
  const Panel = {
    setup: () => useOutsideClick(['mine', 'confirm-wrapper'], close),
    template: '<i class="mine" />',
  }
  const page = mount(
    {
      components: { Panel },
      setup: () => ({ shown, vanish: (event: Event) => (event.target as Element).remove() }),
      template: `<div><Panel v-if="shown" /><button id="open" @click="shown = true" /><i id="vanishes" @click="vanish" />
        <p class="confirm-wrapper"><i id="answer" /></p><p class="el-popper"><i id="day" /></p><i id="elsewhere" /></div>`,
    },
    { attachTo: document.body },
  )
  const click = (id: string) => document.getElementById(id)!.click()

  click('open')
  await nextTick()
  for (const id of ['vanishes', 'answer', 'day']) click(id)
  // text that is selected out of the panel
  document.querySelector('.mine')!.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  document.getElementById('elsewhere')!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  expect(close).not.toHaveBeenCalled()
  click('elsewhere')
  expect(close).toHaveBeenCalledOnce()
  page.unmount()
})
