/*
 * Checks a navigation entry from several sides: when it counts as active, the name shown under the
 * pointer, its icon and its badge. The first tests mount MenuItem through `show`, which supplies a
 * router at a chosen path; the icon tests call `useMenuIcon` directly with a loader or state of
 * their own. Each test has a fresh store, and mounted components are removed after it.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { computed, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { NavMenuItem } from '#common/navMenu'
import { useMainStore } from '#web/base'
import MenuBadge from './MenuBadge.vue'
import { useMenuIcon } from './menuIcon'
import MenuItem from './MenuItem.vue'

enableAutoUnmount(afterEach)
beforeEach(() => setActivePinia(createPinia()))

const messages: NavMenuItem = { serviceCode: '-2', name: '消息', icon: 'icon-nav-im', routePath: '/main/im' }

async function show(props: Partial<InstanceType<typeof MenuItem>['$props']> = {}, path = '/main/im/1') {
  // One route takes any path, so `path` alone decides what the entry compares itself with.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: MenuItem }],
  })
  await router.push(path)
  return mount(MenuItem, { props: { item: messages, ...props }, global: { plugins: [router] } })
}

// Without `menuKey` the route decides; with one, the store's section and key do. That is why the
// last row is inactive although its path is that of the entry.
it.each([
  ['the route, without a key', {}, '/main/im/1', true],
  ['another page', {}, '/main/schedule', false],
  ['a route that names another service', {}, '/main/im/1?serviceCode=app', false],
  ['its host', { forceActive: true }, '/main/schedule', true],
  ['the store’s key', { menuKey: 'main:-2' }, '/main/schedule', true],
  ['the same key in another section', { menuKey: 'main:-2', section: 'recent' }, '/main/im/1', false],
])('is active by %s', async (_, props, path, isActive) => {
  useMainStore().update_activeMenuState({ section: 'main', key: 'main:-2' })
  expect((await show(props, path)).classes('active')).toBe(isActive)
})

it('shows one name at a time, and none once its entry is gone', async () => {
  // Looks in the whole document, since the hints need not lie inside the mounted entry.
  const names = () => [...document.querySelectorAll('.atooltip')].map(hint => hint.textContent.trim())
  const first = await show()
  const second = await show({ item: { ...messages, name: '通讯录' } })
  await first.trigger('mouseenter')
  // The hint's code comes by a dynamic import at the first hover; the second hover finds it loaded
  // and needs no wait.
  await vi.dynamicImportSettled()
  expect(names()).toEqual(['消息'])
  await second.trigger('mouseenter')
  expect(names()).toEqual(['通讯录'])
  second.unmount()
  expect(names()).toEqual([])
})

it('keeps the plain icon until the picture of the chosen assistant has come', async () => {
  const assistant = {
    ...messages,
    serviceCode: '-9',
    icon: 'http://a/plain',
    selectedIcon: 'http://a/chosen',
  }
  const isActive = ref(false)
  // Holds the `done` of every picture asked for, so that the test decides when each arrives.
  const loads: (() => void)[] = []
  const load = () => new Promise<void>(done => void loads.push(done))
  const { icon, isEnlarged } = useMenuIcon(() => assistant, isActive, load)
  const shown = async () => {
    // A timer runs after the pending microtasks, so the watcher and the awaits in `useMenuIcon`
    // are through before the values are read.
    await new Promise(done => setTimeout(done))
    return [icon.value, isEnlarged.value]
  }

  isActive.value = true
  expect(await shown()).toEqual(['http://a/plain', false])
  isActive.value = false
  await shown()
  // The first picture arrives after the entry was left: a newer request for the plain icon has
  // replaced it, so it changes nothing.
  loads[0]?.()
  expect(await shown()).toEqual(['http://a/plain', false])

  isActive.value = true
  // The second load begins only when the watcher has run; without this wait `loads[1]` would be
  // undefined and the call skipped.
  await shown()
  loads[1]?.()
  expect(await shown()).toEqual(['http://a/chosen', true])
})

// An assistant's icon is never tinted. Others are, unless they have a custom selected icon that is
// no SVG; a query after `.svg` does not matter.
it.each([
  [{ icon: 'http://a/b.png' }, true],
  [{ icon: 'http://a/b.png', isCustomSelectedIcon: true }, false],
  [{ icon: 'http://a/b.svg?v=1', isCustomSelectedIcon: true }, true],
  [{ icon: 'http://a/b.svg', serviceCode: '-9' }, false],
])('lets the theme colour %o: %s', (change, isTinted) => {
  const icon = useMenuIcon(
    () => ({ ...messages, ...change }),
    computed(() => false),
  )
  expect(icon.isTinted.value).toBe(isTinted)
})

// 99 is the last number written out; from 100 on the badge shows dots.
it.each([
  [0, ''],
  [99, '99'],
  [100, '...'],
])('counts %i as "%s"', (count, text) => {
  expect(mount(MenuBadge, { props: { count } }).text()).toBe(text)
})
