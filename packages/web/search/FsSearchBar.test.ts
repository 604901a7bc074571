import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { takePendingSearchContext } from '#common/pendingSearch'
import { ServiceError, serviceApi } from '#http'
import { confirm, connectStore } from '#web/base'
import FsSearchBar from './FsSearchBar.vue'

vi.mock('./panel/ResultContent.vue', () => ({
  __esModule: true,
  default: {
    props: ['keyword', 'tabType'],
    emits: ['ready'],
    mounted(this: { $emit(name: string): void }) {
      this.$emit('ready')
    },
    template: '<div class="content">{{ tabType }}:{{ keyword }}</div>',
  },
}))

vi.mock('#common/idle', () => ({ whenIdle: vi.fn() }))

const getStaff = vi.spyOn(serviceApi.globalsearch, 'getSearchAgentStaff')
const getSetting = vi.spyOn(serviceApi.todoCenter, 'getTenantSetting')
const agentRoute = '/main/im/ipa_8001/pubaccount/0'

let router: ReturnType<typeof createRouter>
let view: ReturnType<typeof open>
const open = () => mount(FsSearchBar, { global: { plugins: [router] }, attachTo: document.body })

beforeEach(async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  connectStore()
  getStaff.mockResolvedValue({ staffId: '8001' })
  getSetting.mockResolvedValue({ funcSetting: { aiSearch: true } })
  router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:place(.*)', component: { template: '<i />' } }],
  })
  await router.push('/main/im')
  view = open()
  await flushPromises()
})
afterEach(() => {
  view.unmount()
  vi.useRealTimers()
})

const input = () => view.get('input')
const isOpen = () => view.find('.content').exists()
const press = (init: KeyboardEventInit) => {
  $eventbus.$emit('onkeydown', new KeyboardEvent('keydown', init))
  return flushPromises()
}
const ctrlF = { keyCode: 70, ctrlKey: true }

it('opens by key and event, with another tab only while it is closed, and gives the focus back', async () => {
  const composer = document.body.appendChild(document.createElement('textarea'))
  composer.focus()
  await press(ctrlF)
  expect([isOpen(), document.activeElement]).toEqual([true, input().element])
  $eventbus.$emit('focusSearchInput', { tabType: 'schedule' })
  await flushPromises()
  await input().setValue('  周会 ')
  expect(view.get('.content').text()).toBe('schedule:周会')

  $eventbus.$emit('closeSearchList', true)
  await vi.runAllTimersAsync()
  expect([isOpen(), input().element.value, document.activeElement]).toEqual([false, '', composer])

  await press(ctrlF)
  await input().trigger('keydown', { key: 'Escape' })
  await vi.runAllTimersAsync()
  expect([isOpen(), document.activeElement]).toEqual([false, composer])
  composer.remove()
})

it('keeps Enter for the list that is still on its way', async () => {
  const pressed = vi.fn()
  const end = $eventbus.hear({ onGlobalSearchKeydown: pressed })
  await input().trigger('click')
  await input().setValue('周会')
  await input().trigger('keydown', { key: 'Enter' })
  expect([isOpen(), pressed.mock.calls.length]).toEqual([false, 0])
  await vi.waitFor(() => expect(isOpen()).toBe(true))
  expect(pressed).toHaveBeenCalledOnce()
  end()
})

it('closes by a click elsewhere, but not by one in a dialog over it', async () => {
  await input().trigger('click')
  await flushPromises()
  await vi.advanceTimersByTimeAsync(10)
  const question = confirm('可以吗？')
  document.querySelector<HTMLElement>('[role=alertdialog] .message')!.click()
  await flushPromises()
  expect(isOpen()).toBe(true)
  question.close()

  const elsewhere = document.body.appendChild(document.createElement('button'))
  const clicked = vi.fn()
  elsewhere.addEventListener('click', clicked)
  elsewhere.dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey: true }))
  await flushPromises()
  expect([isOpen(), clicked.mock.calls.length]).toEqual([false, 0])
  elsewhere.remove()
})

it('takes the focus back from its list, but not from what was opened there', async () => {
  await input().trigger('click')
  await vi.waitFor(() => expect(isOpen()).toBe(true))
  input().element.blur()
  await view.get('.content').trigger('click')
  expect(document.activeElement).toBe(input().element)

  const picker = document.body.appendChild(document.createElement('textarea'))
  view.get('.content').element.addEventListener('click', () => picker.focus())
  await view.get('.content').trigger('click')
  expect(document.activeElement).toBe(picker)
  picker.remove()
})

it('takes a question to the agent of the present company, and to no other', async () => {
  await input().trigger('click')
  await input().setValue('怎么报销')
  await view.get('.ask').trigger('click')
  // a search that closed later would take along what the user types into the next one
  await vi.advanceTimersByTimeAsync(0)
  expect([router.currentRoute.value.path, isOpen()]).toEqual([agentRoute, false])
  expect([takePendingSearchContext('8002'), takePendingSearchContext('8001')?.message]).toEqual([
    undefined,
    '怎么报销',
  ])

  const said = vi.fn()
  const end = $eventbus.hear({ onSendMessageToAgent: said })
  // not the second half of a double click any more
  await vi.advanceTimersByTimeAsync(300)
  await input().trigger('click')
  await input().setValue('多久到账')
  await view.get('.ask').trigger('click')
  await vi.advanceTimersByTimeAsync(300)
  expect(said).toHaveBeenCalledExactlyOnceWith({
    type: 'AISearchContextChange',
    data: { type: 'text', message: '多久到账', staffId: '8001' },
  })
  end()

  getStaff.mockResolvedValue(new ServiceError({ code: 5, message: '' }) as never)
  $eventbus.$emit('onSpaceChanged')
  await router.push('/main/im')
  await input().trigger('click')
  await input().setValue('机密')
  await view.get('.ask').trigger('click')
  await vi.advanceTimersByTimeAsync(300)
  expect([router.currentRoute.value.path, takePendingSearchContext('8001')]).toEqual(['/main/im', undefined])
})
