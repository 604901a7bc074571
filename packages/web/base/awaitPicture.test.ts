import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { awaitPicture } from './awaitPicture'
import AppIcon from './components/app-icon/AppIcon.vue'
import FsAvatarRoster from './components/avatar/FsAvatarRoster.vue'

/** What has been asked for out of sight. */
let asked: EventTarget[]

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  asked = []
  vi.stubGlobal(
    'Image',
    class extends EventTarget {
      src = ''
      constructor() {
        super()
        asked.push(this)
      }
    },
  )
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it.each([
  ['an application', () => mount(AppIcon, { props: { logo: 'https://a.example/late.png' } })],
  [
    'a person',
    () => mount(FsAvatarRoster, { props: { id: '1', name: '张伟', photo: 'https://a.example/late.jpg' } }),
  ],
])('shows the picture of %s that comes late, and looks no longer when nobody does', async (_, show) => {
  const shown = show()
  await shown.get('img').trigger('error')
  expect(shown.find('img').exists()).toBe(false)
  vi.advanceTimersByTime(5000)
  asked[0]!.dispatchEvent(new Event('error'))
  vi.advanceTimersByTime(15_000)
  expect(asked).toHaveLength(2)
  asked[1]!.dispatchEvent(new Event('load'))
  await shown.vm.$nextTick()
  await shown.get('img').trigger('error')
  shown.unmount()
  vi.advanceTimersByTime(100_000)
  expect(asked).toHaveLength(2)
})

it('does not take a picture for found that the page would refuse again', async () => {
  const found = vi.fn<() => void>()
  awaitPicture('data:image/png;base64,iVBORw0KGgo', found)
  for (const pause of [5000, 15_000, 45_000, 100_000]) {
    vi.advanceTimersByTime(pause)
    const huge = Object.assign(asked.at(-1)!, { naturalWidth: 20_000, naturalHeight: 15_000 })
    huge.dispatchEvent(new Event('load'))
  }
  expect([asked.length, found.mock.calls]).toEqual([3, []])
})
