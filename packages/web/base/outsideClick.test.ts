import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick, ref, useTemplateRef } from 'vue'
import { useOutsideClick } from './outsideClick'
import { useOverlay } from './overlays'

/** A panel that opens a menu and a dialog elsewhere on the page. */
function openPage() {
  const close = vi.fn()
  const shown = ref(false)
  const opened = ref('')
  const Panel = { setup: () => useOutsideClick(['mine'], close), template: '<i class="mine" />' }
  const Overlay = {
    setup: () => useOverlay({ layer: 1, box: useTemplateRef('box'), escape: () => {} }),
    template: '<p ref="box"><i id="answer" @click="$emit(`close`)" /></p>',
  }
  const page = mount(
    {
      components: { Panel, Overlay },
      setup: () => ({ shown, opened, vanish: (event: Event) => (event.target as Element).remove() }),
      template: `<div><Panel v-if="shown" /><button id="open" @click="shown = true" /><i id="vanishes" @click="vanish" />
        <Overlay v-if="opened" :aria-modal="opened === 'dialog'" @close="opened = ''" />
        <p class="el-popper"><i id="day" /></p><i id="elsewhere" /></div>`,
    },
    { attachTo: document.body },
  )
  const find = (id: string) => document.getElementById(id)!
  /** With the mouse: it may be let go elsewhere. */
  function press(from: string, to = from) {
    find(from).dispatchEvent(new Event('pointerdown', { bubbles: true }))
    find(to).dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  }
  return { page, close, opened, press, click: (id: string) => find(id).click() }
}

it('closes a panel by presses that begin elsewhere on the page alone', async () => {
  const { page, close, opened, press, click } = openPage()
  click('open')
  await nextTick()
  document.querySelector('.mine')!.id = 'mine'
  for (const id of ['vanishes', 'day']) click(id)
  // a menu that the shell has drawn
  const menu = document.documentElement.appendChild(document.createElement('div'))
  menu.id = 'menu'
  press('menu')
  // text that is selected out of the panel
  press('mine', 'elsewhere')
  for (const kind of ['menu', 'dialog']) {
    opened.value = kind
    await nextTick()
    press('answer')
    await nextTick()
  }
  opened.value = 'dialog'
  await nextTick()
  press('elsewhere')
  expect(close).not.toHaveBeenCalled()
  opened.value = ''
  await nextTick()
  press('elsewhere')
  click('elsewhere')
  expect(close).toHaveBeenCalledTimes(2)
  menu.remove()
  page.unmount()
})
