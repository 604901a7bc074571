import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { createMemoryHistory } from 'vue-router'
import { pageQuery, useMainStore, useUserStore } from '#web/base'
import { createPageRouter } from './router'

beforeEach(() => setActivePinia(createPinia()))

const signIn = () => useUserStore().update_userinfo({ userInfo: { member_id: '7' } })

it.each([
  ['/', '/login', '/login'],
  ['/main', '/login', '/main/im/0/0/0'],
  ['/main/contacts', '/login', '/main/contacts/daily'],
  ['/main/contacts/team', '/login', '/main/contacts/team/list'],
  ['/main/collection?category=file', '/login', '/main/collection/all?category=file'],
  ['/nowhere/at/all?a=1', '/login', '/main/im/0/0/0'],
])('leads %s to %s, and a signed-in user to %s', async (path, before, after) => {
  const router = createPageRouter(createMemoryHistory())
  await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe(before)
  signIn()
  await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe(after)
})

it('marks the navigation entry of each new page', async () => {
  signIn()
  const main = useMainStore()
  main.update_menuRegistry({ navOutList: [{ serviceCode: '-2', name: '消息', routePath: '/main/im' }] })
  const router = createPageRouter(createMemoryHistory())
  await router.push('/main/im/12/chat/0')
  expect(main.activeMenuState.key).toBe('main:-2')
  await router.push('/main/schedule')
  expect(main.activeMenuState.key).toBe('')
})

it('hands records and questions over to the page, and keeps them out of the address', async () => {
  signIn()
  const history = createMemoryHistory()
  const router = createPageRouter(history)
  await router.push({ path: '/main/im/1/chat/0', query: pageQuery({ time: 5, appMeta: { id: 'a' } }) })
  expect(router.currentRoute.value.query.appMeta).toEqual({ id: 'a' })
  expect(router.currentRoute.value.fullPath).toBe('/main/im/1/chat/0?time=5')

  // loaded anew, the page would ask once more
  const path = '/main/im/ipa_7/pubaccount/0'
  for (const place of [
    { path, query: { question: '昨天讲了什么？' } },
    `${path}?msg=${encodeURIComponent('明天呢？')}`,
  ]) {
    await router.push(place)
    const { msg, question } = router.currentRoute.value.query
    expect(msg ?? question).toMatch(/？$/)
    expect(history.location).toBe(path)
  }
})
