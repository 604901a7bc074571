/*
 * Tests how pressed keys are read, then the field that records them, mounted above a fake shell.
 * The shell's side is two sets: `held` for registered combinations and `fields` for fields that
 * have the keys to themselves. A recording runs from focus through the keys to Enter, and ends
 * with the shell, the settings and the field in agreement.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import { storage } from '#common/storage'
import { saveUserSettings, storedSettingsOf } from '#common/storedSettings'
import { connectStore, useUserStore } from '#web/base'
import FsShortCut from './FsShortCut.vue'
import { readKeys } from './keyCombination'

enableAutoUnmount(afterEach)

const released = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }

// Only what is shown differs by system; the accelerator says "Option" for Alt on both. In the last
// row Ctrl and Cmd are held together, and Ctrl wins.
it.each([
  ['Ctrl + Shift + 5', 'Ctrl+Shift+5', false, { ctrlKey: true, shiftKey: true, keyCode: 53 }],
  ['⌘ + ⌥ + A', 'Cmd+Option+A', true, { metaKey: true, altKey: true, keyCode: 65 }],
  ['⌃ + A', 'Ctrl+A', true, { ctrlKey: true, metaKey: true, keyCode: 65 }],
])('writes %s as the system does', (show, accelerator, isMac, keys) => {
  expect(readKeys({ ...released, ...keys }, isMac)).toMatchObject({ show, accelerator, isComplete: true })
})

// Codes 116 and 97 lie outside 65–90 and 48–57, so they are no main keys. The Windows key is no
// modifier, which leaves the K alone.
it.each([
  ['a letter alone', { keyCode: 75 }],
  ['a function key', { ctrlKey: true, keyCode: 116 }],
  ['a digit of the number pad', { ctrlKey: true, keyCode: 97 }],
  ['the Windows key', { metaKey: true, keyCode: 75 }],
])('takes no shortcut from %s', (_what, keys) => {
  expect(readKeys({ ...released, ...keys }, false).isComplete).toBe(false)
})

const held = new Set<string>()
/** Fields that have the keys for themselves. */
const fields = new Set<string>()
let shell: ReturnType<typeof fakeShell>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  storage.clear()
  held.clear()
  fields.clear()
  // The same two combinations as in the settings saved below; shell and settings have to agree at
  // the start.
  held.add('Ctrl+Option+S').add('Ctrl+Option+A')
  // Ctrl+T is refused and never enters `held`, as if another program had it.
  shell = fakeShell({
    'gs-isRegistered': ({ accelerator }) => held.has(accelerator),
    'gs-unRegister': ({ accelerator }) => void held.delete(accelerator),
    'gs-release': ({ key }) => void fields.add(key),
    'gs-takeBack': ({ key }) => void fields.delete(key),
    'gs-register': ({ accelerator }) => accelerator !== 'Ctrl+T' && Boolean(held.add(accelerator)),
  })
  vi.stubGlobal('korvane', shell.korvane)
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
  saveUserSettings({
    shortcut: {
      showWin: { show: 'Ctrl + Alt + S', accelerator: 'Ctrl+Option+S' },
      screenCapture: { show: 'Ctrl + Alt + A', accelerator: 'Ctrl+Option+A' },
    },
  })
})
afterEach(() => void vi.unstubAllGlobals())

function show() {
  const field = mount(FsShortCut, { props: { name: 'showWin' }, attachTo: document.body })
  const input = field.get('input')
  return {
    text: () => input.element.value,
    clear: async () => {
      await field.get('button').trigger('click')
      await flushPromises()
    },
    // Plays one whole recording and returns what the field showed while the keys were down. That
    // is read before they are released, because an incomplete combination gives way to the old one
    // afterwards.
    async press(keys: Partial<KeyboardEvent>) {
      input.element.focus()
      await nextTick()
      expect(input.element.value).toBe('')
      // The shell has to have let go of the keys before any is pressed.
      await vi.waitFor(() => expect([...fields]).toEqual(['showWin']))
      await input.trigger('keydown', keys)
      const pressed = input.element.value
      await input.trigger('keyup', keys)
      await input.trigger('keydown', { key: 'Enter' })
      await flushPromises()
      // After Enter the field no longer has the keys for itself.
      expect(fields.size).toBe(0)
      return pressed
    },
  }
}
const stored = () => storedSettingsOf('1001').shortcut

it('takes a new combination in the place of the old one, and says when another program holds it', async () => {
  const field = show()
  await field.press({ ctrlKey: true, shiftKey: true, keyCode: 75 })
  // A set keeps the order of insertion: the old combination is gone, and the new one stands last.
  expect([...held]).toEqual(['Ctrl+Option+A', 'Ctrl+Shift+K'])
  expect(stored()).toMatchObject({
    showWin: { show: 'Ctrl + Shift + K', accelerator: 'Ctrl+Shift+K', isRegistFailed: false },
    screenCapture: { accelerator: 'Ctrl+Option+A' },
  })

  await field.press({ ctrlKey: true, keyCode: 84 })
  // The refused combination is shown and stored all the same, marked as failed. The one before it
  // has been given up, so only the other shortcut is still held.
  expect([field.text(), stored()?.showWin?.isRegistFailed]).toEqual(['Ctrl + T', true])
  expect([...held]).toEqual(['Ctrl+Option+A'])
})

it('keeps what it has when the client uses the combination already, or when it is none', async () => {
  const field = show()
  const before = stored()
  // Code 17 is the Ctrl key itself, so there is no main key and the text ends with a plus.
  expect(await field.press({ ctrlKey: true, altKey: true, keyCode: 17 })).toBe('Ctrl + Alt + ')
  expect(field.text()).toBe('Ctrl + Alt + S')
  // Ctrl+Alt+A already belongs to `screenCapture`, so neither the settings nor the held
  // combinations change.
  await field.press({ ctrlKey: true, altKey: true, keyCode: 65 })
  await vi.waitFor(() => expect(document.body.textContent).toContain('快捷键被占用'))
  expect([stored(), held.size]).toEqual([before, 2])
})

it('stays empty once it was cleared', async () => {
  const field = show()
  await field.clear()
  // A cleared shortcut is stored as an empty object, and its combination is released; the other
  // one remains.
  expect([field.text(), stored()?.showWin, [...held]]).toEqual(['', {}, ['Ctrl+Option+A']])
})
