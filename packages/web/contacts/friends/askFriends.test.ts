/*
 * Tests the two dialogs that lead to a new friend: the request with its greeting, and the search
 * by number or mail. Both are driven through the real page, by typing into the field and pressing
 * buttons, against a test cache and mocked service calls. Fresh page, store and cache are set up
 * before each test.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { createApp } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import type { PersonEntry } from '#http/requestParts'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import { setLaunchApp } from '#web/base/launch'
import { openAddFriends } from './openAddFriends'
import { openFriendAskDialog } from './openFriendAskDialog'

let world: ReturnType<typeof createTestCache>
/**
 * Records whose card the search opens, without showing one.
 */
const showNameCard = vi.fn<(options: object) => { close(): void }>(() => ({ close() {} }))
pageActions.showNameCard.ownedBy(async () => showNameCard)

beforeEach(() => {
  document.body.innerHTML = ''
  setActivePinia(createPinia())
  connectStore()
  setLaunchApp(createApp({}))
  world = createTestCache()
  // The user's own name, from which the greeting is built.
  world.cache.getRosterManager().updateCache({ id: '1001', name: '阿卜杜热合曼·买买提江·热依木·吐尔逊' })
})
afterEach(() => vi.restoreAllMocks())

const field = () => document.querySelector<HTMLInputElement>('[role="dialog"] input')!
async function type(text: string) {
  // Setting the value alone tells Vue nothing; the input event does.
  field().value = text
  field().dispatchEvent(new Event('input'))
  await flushPromises()
}
const press = async (text: string) => {
  const buttons = [...document.querySelectorAll('button')]
  buttons.find(({ innerText }) => innerText.trim() === text)!.click()
  await flushPromises()
}

it('sends the greeting whole, also when the field was emptied, and nothing while offline', async () => {
  const greeting = '你好，我是阿卜杜热合曼·买买提江·热依木·吐尔逊'
  openFriendAskDialog({ id: '2001' })
  await flushPromises()
  expect(field().value).toBe(greeting)
  // While offline the request must not leave, and the typed text must stay for another try.
  const online = vi.spyOn(world.cache, 'isOnline').mockReturnValue(false)
  await type('我是小张')
  await press('发送申请')
  expect([world.asked.some(({ name }) => name === 'addRosterItem'), field().value]).toEqual([
    false,
    '我是小张',
  ])
  online.mockRestore()
  // An emptied field falls back to the proposed greeting, which arrives uncut.
  await type('')
  await press('发送申请')
  expect(world.asked.find(({ name }) => name === 'addRosterItem')?.args).toEqual(['2001', greeting])
  expect(world.cache.getRosterManager().get('2001')!.rosterType).toBe('ask')
})

it('finds somebody by number or mail, one search at a time', async () => {
  // Searches wait here until the test answers them, oldest first.
  const answers: ((reply: PersonEntry[] | ServiceError) => void)[] = []
  const asked = vi
    .spyOn(serviceApi.contacts, 'queryByMobileOrEmail')
    .mockImplementation(() => new Promise<never>(done => answers.push(done as never)))
  const answer = async (reply: PersonEntry[] | ServiceError) => {
    answers.shift()!(reply)
    await flushPromises()
  }
  openAddFriends()
  await flushPromises()
  // None of these is a number or an address, so the service is not asked.
  for (const text of ['', '12', '1-2-3-4', '李四']) {
    await type(text)
    await press('确定')
  }
  expect(asked).not.toHaveBeenCalled()

  await type(' 138 0000 2001 ')
  await press('确定')
  // The second press comes while the first search is unanswered and must not start another.
  await press('确定')
  await answer([])
  expect(document.body.innerText).toContain('该用户不存在')
  await type('lisi@xinghe.example')
  await press('确定')
  await answer(new ServiceError({ code: 500, message: '服务繁忙' }))
  expect(document.body.innerText).toContain('服务繁忙')
  await press('确定')
  // Of two matches the first gets its card, and its numeric id 2001 becomes a string.
  await answer([{ memberId: 2001 }, { memberId: 2002 }] as PersonEntry[])
  const mail = { mobiles: '', email: 'lisi@xinghe.example' }
  // Outer blanks are cut and inner ones kept; the mail was asked for twice because the first try
  // failed.
  expect(asked.mock.calls).toEqual([[{ mobiles: '138 0000 2001', email: '' }], [mail], [mail]])
  expect(showNameCard.mock.calls).toEqual([[expect.objectContaining({ id: '2001' })]])
})
