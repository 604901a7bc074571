/*
 * Drives PageContainer through a router in memory and checks which pages outlive navigation. Pages
 * made by `page` print how many instances there have been, so a repeated number means a kept
 * instance and a higher one a fresh mount. `shown` navigates, waits for the page and reads only
 * what is not under `.hidden`. The steps build on each other: each expected number depends on the
 * visits before it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { useSessionStore } from '#web/base/store/session'
import type { GuestView } from '#constant/pageRuntime'
import { hostedViews } from '#web/shared/web-container/writtenTexts'
import PageContainer from './PageContainer.vue'

/** Counts how often it was made, so that a page that was kept shows a lower number than one that was not. */
function page(name: string) {
  // Belongs to the page definition, not to an instance: `setup` runs once for each mount, so a
  // kept page still says 1.
  let made = 0
  return defineComponent({
    name,
    setup() {
      const number = ref(++made)
      return () => h('p', `${name} ${number.value}`)
    },
  })
}

it('keeps conversations and hosted pages as the user left them, also for long where he has begun to write', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/im', name: 'IM', component: page('IM') },
      {
        path: '/library',
        name: 'Library',
        // The router loads this on the first visit and keeps the component it got, so the count
        // goes on and a second instance says 2.
        component: async () => page('Library'),
        meta: { alwaysAlive: true },
      },
      { path: '/sync', name: 'SyncFile', component: page('SyncFile') },
      { path: '/contacts', name: 'Contacts', component: page('Contacts') },
    ],
  })
  await router.push('/im')
  const container = mount(PageContainer, { global: { plugins: [pinia, router] } })
  const shown = async (path: string) => {
    await router.push(path)
    await flushPromises()
    return container
      .findAll('p')
      .filter(one => !one.element.closest('.hidden'))
      .map(one => one.text())
  }
  // Until the login of the conversations has finished, their route shows nothing.
  expect(await shown('/im')).toEqual([])
  useSessionStore().imLoginFinished = true

  expect(await shown('/im')).toEqual(['IM 1'])
  expect(await shown('/library')).toEqual(['Library 1'])
  expect(await shown('/contacts')).toEqual(['Contacts 1'])
  // Library is still in the document though `shown` left it out: it is hidden, not unmounted.
  expect(container.text()).toContain('Library 1')
  expect(await shown('/im')).toEqual(['IM 1'])
  expect(await shown('/sync')).toEqual(['SyncFile 1'])
  // Contacts was left for other pages in between and is not kept, hence its second instance.
  expect(await shown('/contacts')).toEqual(['Contacts 2'])
  expect(await shown('/library')).toEqual(['Library 1'])

  await router.push('/im')
  // Takes the part of a hosted view inside the Library page; `evaluate` answering true says that
  // the user has begun to write.
  const writing = {
    element: container.get('[data-page=Library] p').element,
    evaluate: async () => true,
    evaluateInFrames: async () => [],
  }
  hostedViews.add(writing as unknown as GuestView)
  const close = async () => {
    $eventbus.$emit('onDestroyComponent', 'Library')
    await flushPromises()
  }
  await close()
  // The request to destroy Library came while its view held writing, so the first instance is
  // still there.
  expect(await shown('/library')).toEqual(['Library 1'])
  await router.push('/im')
  hostedViews.clear()
  await close()
  // Without the view the same request takes effect: only the conversations remain in the document,
  // and the next visit makes Library 2.
  expect(container.text()).toBe('IM 1')
  expect(await shown('/library')).toEqual(['Library 2'])
})
