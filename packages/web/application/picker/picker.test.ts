/*
 * Mounts the dialog in the document and drives it as a user would, through clicks on its row
 * buttons and typing in its field. What it did is read back from the text of the rows and from the
 * reactive list that was handed in, since the dialog changes that very array. Each test gets its
 * own store and database, and timers are faked so that the half second in which a click settles
 * can be skipped. The search test goes back to real timers.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { $eventbus } from '#common/eventbus'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useTenantStore } from '#web/base'
import FsAddPopularApp from './FsAddPopularApp.vue'

enableAutoUnmount(afterEach)

/**
 * One application for each character: `apps('ab')` gives codes a and b, named 名a and 名b.
 */
const apps = (codes: string) =>
  [...codes].map(serviceCode => ({ serviceCode, serviceName: serviceCode, name: `名${serviceCode}` }))

let database: ReturnType<typeof openDatabase>
beforeEach(async () => {
  setActivePinia(createPinia())
  connectStore()
  database = openDatabase()
  connectDatabase(database.host)
  // Only these two are faked; `Date` and the other timer functions stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
  database.close()
  document.body.innerHTML = ''
})

function open(list: string, sceneType = 'accountSet') {
  const commonAppArr = reactive(apps(list))
  const superTabsArr = [
    { id: '1', name: 'First', code: '', type: 1, sub: apps('abcd') },
    { id: '2', name: 'Second', code: '', type: 1, sub: apps('xy') },
  ]
  const size = { width: '800px', height: '560px' }
  const props = { ...size, superTabsArr, commonAppArr, sceneType, isShowAddPopularAppDialog: true }
  const view = mount(FsAddPopularApp, { props, attachTo: document.body })
  const rows = () => [...document.querySelectorAll('.row')].map(row => row.textContent.replaceAll(/\s/g, ''))
  return {
    view,
    rows,
    list: () => commonAppArr.map(({ serviceCode }) => serviceCode).join(''),
    // With `settled` false the click is left waiting, so that a following one can replace it. The
    // fake clock is then not touched either, which a test with real timers needs.
    async toggle(code: string, settled = true) {
      const row = [...document.querySelectorAll('.row')].find(one => one.textContent.includes(`名${code}`))
      row!.querySelector('button')!.click()
      if (settled) vi.advanceTimersByTime(500)
      await flushPromises()
    },
  }
}

it('changes the list that it was given, by the last of quick clicks, and hands it back', async () => {
  const { view, rows, list, toggle } = open('ba')
  expect(rows()).toEqual(['名a移除', '名b移除', '名c添加', '名d添加'])
  await toggle('c', false)
  // The click on c is still waiting and is dropped for this one: "ba" becomes "bad", without c.
  // Taking out a then leaves "bd".
  await toggle('d')
  await toggle('a')
  expect([list(), rows()[3]]).toEqual(['bd', '名d移除'])

  const handed: unknown[] = []
  const end = $eventbus.hear({ updateTenantCommonArr: given => handed.push(...given) })
  // This click has not settled when the dialog closes, so c must appear neither in what is handed
  // over nor, after another 500 ms, in the list.
  await toggle('c', false)
  document.querySelector<HTMLElement>('.close')!.click()
  view.unmount()
  vi.advanceTimersByTime(500)
  expect(handed).toMatchObject([{ serviceCode: 'b' }, { serviceCode: 'd' }])
  expect(list()).toBe('bd')
  end()
})

it('fills the navigation up to twelve, and not with what the company has put there', async () => {
  const entry = { serviceCode: 'b', name: 'b' }
  useTenantStore().updateNavmenu({
    navMenu: { tenantMenuList: [entry], personalMenuList: [], sysMenuList: [] },
  })
  // Twelve codes, so the list is full from the start. The row of b is missing because the tenant's
  // menu holds it.
  const { rows, list, toggle } = open('aefghijklmno', 'navEdit')
  expect(rows()).toEqual(['名a移除', '名c添加', '名d添加'])
  await toggle('c')
  expect(document.body.textContent).toContain('上限12个')
  // Removing a makes it eleven, and c, refused before, now goes to the end.
  await toggle('a')
  await toggle('c')
  expect(list()).toBe('efghijklmnoc')
})

it('finds applications by any part of their names, also those that are not stored here', async () => {
  vi.useRealTimers()
  await database.DBManager.application.insertApps([{ serviceCode: 's', serviceName: '名stored' }])
  const { rows, toggle } = open('')
  const field = document.querySelector('input')!
  const type = async (text: string, isComposing = false) => {
    field.value = text
    field.dispatchEvent(new InputEvent('input', { isComposing }))
    await new Promise(done => setTimeout(done, 20))
  }
  await type(' 名 ')
  expect(rows()).toEqual(['stored', ...'abcdxy'].map(name => `名${name}添加`))
  // While an input method is composing, the text is not searched for. The click on a then makes
  // the view render again, which must not put the older keyword back into the field.
  await type('名 c', true)
  await toggle('a', false)
  expect(field.value).toBe('名 c')
  await type('nothing ')
  expect(field.value).toBe('nothing ')
  expect(document.body.textContent).toContain('暂无搜索内容')
  // Blanks alone count as no keyword, so the four rows of the first category return.
  await type('   ')
  expect(rows()).toHaveLength(4)
})
