/*
 * Mounts three parts that register for Escape in template order, then sends the key until nothing
 * is left to take it, noting after each press what is still shown.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { isEscapeTaken, useEscape } from './escape'
import { useOverlay } from './overlays'

it('closes one thing at a time, from the topmost down', async () => {
  const shown = reactive({ page: true, dialog: true, menu: true })
  const close = (name: keyof typeof shown) => () => void (shown[name] = false)
  const part = (name: 'page' | 'menu') => ({ setup: () => useEscape(close(name)), template: '<i />' })
  const Dialog = {
    // The menu opens after this and takes over layer 9 from it; among equal layers the later one
    // wins, so the menu closes first, though the page opened before both.
    setup: () => useOverlay({ layer: 9, box: ref(null), escape: close('dialog') }),
    template: '<i />',
  }
  // the menu lies in the dialog, and covers nothing itself
  const view = mount({
    components: { PanelPage: part('page'), Dialog, MenuList: part('menu') },
    setup: () => ({ shown }),
    template: '<PanelPage v-if="shown.page" /><Dialog v-if="shown.dialog" /><MenuList v-if="shown.menu" />',
  })
  const left: string[][] = []
  while (isEscapeTaken()) {
    $eventbus.$emit('dialogOnKeyDown', 27)
    // A closed part gives up its Escape only as it unmounts; without this wait the next press
    // would reach the same part again.
    await nextTick()
    left.push(Object.keys(shown).filter(name => shown[name as keyof typeof shown]))
  }
  expect(left).toEqual([['page', 'dialog'], ['page'], []])
  view.unmount()
})
