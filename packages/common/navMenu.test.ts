/*
 * Checks which entry is marked for a route and which page an entry gets. The entries are shared by
 * the cases, and `assignRoutePaths` has to run over them first, because an entry without
 * `routePath` fits no route.
 */
import { expect, it } from 'vitest'
import { type ActiveMenuState, type NavMenuItem, assignRoutePaths, resolveActiveMenu } from './navMenu'

const entry = (serviceCode: string, more: Partial<NavMenuItem> = {}) => ({ serviceCode, name: '', ...more })

const messages = entry('-2')
const report = entry('app1', { id: '7' })
const recentReport = entry('app1', { id: '7' })
const hiddenReport = entry('app1')
const collection = entry('-4')
const more = entry('more', { isMore: true })
assignRoutePaths([messages, report, recentReport, hiddenReport, collection, more])

const registry = {
  navOutList: [messages, report, more],
  recentList: [recentReport],
  settingList: [collection],
}
/**
 * These entries have no `type`, hence the empty part between the colons.
 */
const recentKey = 'recent::app1:7'

// In the last row the chosen entry stands for `/main/commonNav`, which does not fit `/main/im`, so
// the choice is dropped and the search starts again in the main section.
it.each<[string, string, Record<string, string>, Partial<ActiveMenuState>, string]>([
  ['a chat from a link', '/main/im/12/chat/0', {}, {}, 'main:-2'],
  ['an application', '/main/commonNav/app1', { serviceCode: 'app1' }, {}, 'main:app1'],
  ['a page of the settings menu', '/main/collection/all', {}, {}, 'setting:-4'],
  ['a page without an entry', '/main/contacts/daily', {}, {}, ''],
  ['an unknown application', '/main/commonNav/app2', { serviceCode: 'app2' }, {}, ''],
  [
    'what the user chose under "recent"',
    '/main/commonNav/app1',
    { serviceCode: 'app1' },
    { section: 'recent', key: recentKey },
    recentKey,
  ],
  ['another page than the one chosen', '/main/im', {}, { section: 'recent', key: recentKey }, 'main:-2'],
])('marks the entry of %s', (_, path, query, current, key) => {
  expect(resolveActiveMenu({ path, query }, registry, current).key).toBe(key)
})

it('prefers the entries behind "more", and sends assistants and applications to their pages', () => {
  // Now two entries share `/main/im`; the hidden one is searched before `navOutList`.
  const hidden = { ...hiddenReport, routePath: '/main/im' }
  const active = resolveActiveMenu({ path: '/main/im', query: {} }, { ...registry, navHiddenList: [hidden] })
  expect(active).toEqual({ section: 'main', key: 'main:app1', serviceCode: 'app1' })

  // `constructor` is inherited by plain objects, so only an own-key lookup sends it to the common
  // page.
  const entries = [entry('ipa_5'), entry('constructor'), entry('')]
  assignRoutePaths(entries)
  expect(entries.map(({ routePath }) => routePath)).toEqual([
    '/main/aiAgent',
    '/main/commonNav',
    '/main/commonNav',
  ])
})
