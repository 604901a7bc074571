/*
 * Checks what the page's features share: the event bus, storage, texts, addresses by stage and the
 * settings of each member. Every test builds its own objects, with `memoryStore` in place of a
 * disk, so none depends on what another has left behind.
 */
import { expect, it, vi } from 'vitest'
import { defaultSettings } from '#constant/deploymentSettings'
import { createAppConfig, readEnvFlags } from './appConfig'
import { EventBus } from './eventbus'
import { translate } from './language'
import { PageStorage, memoryStore, storageKey } from './storage'
import type { UserSetting } from './userSetting'
import { createUserSettings } from './storedSettings'

it('runs the handlers of the moment, in order, whatever they do', () => {
  const bus = new EventBus<{ x: [number]; y: [] }>()
  const seen: string[] = []
  const leaving = () => {
    seen.push('leaving')
    // Changes the list while it is being run: the new handler must stay silent until the next
    // `$emit`.
    bus.$off('x', leaving).$on('x', () => seen.push('late'))
  }
  bus
    .$on('x', leaving)
    .$on('x', () => {
      // A handler that throws must not keep the following ones from their turn.
      throw new Error('handler')
    })
    .$on('x', value => seen.push(`next ${value}`))
  bus.$emit('y').$emit('x', 1)
  expect(seen).toEqual(['leaving', 'next 1'])
  bus.$emit('x', 2)
  expect(seen.slice(2)).toEqual(['next 2', 'late'])
  // Without a handler, `$off` removes all of the event's handlers, so the count stays at the four
  // entries seen so far.
  bus.$off('x').$emit('x', 3)
  expect(seen).toHaveLength(4)
})

it('keeps JSON under plain keys, and nothing for an empty value', () => {
  const disk = memoryStore()
  const storage = new PageStorage(disk)
  storage.set('a', { b: [1] })
  disk.setItem('text', 'no JSON')
  expect([storage.get('a'), storage.get('text'), storage.get('c', 7)]).toEqual([{ b: [1] }, 'no JSON', 7])
  // `false` counts as empty too, so the key is removed instead of holding the text "false".
  storage.set('a', false)
  expect(disk.getItem('a')).toBeNull()

  // `expect.fail` throws, which plays a full disk; `set` has to swallow that.
  const full = { ...disk, setItem: () => expect.fail('quota') }
  expect(() => new PageStorage(full).set('a', 1)).not.toThrow()
  // Production adds no suffix to the key; another stage does.
  expect(storageKey('base', 'login_banner', 'production')).toBe('base_login_banner')
  expect(storageKey('base', 'login_banner', 'test')).toBe('base_login_banner_test')
})

it('looks texts up and fills them', () => {
  // An empty translation counts as none, so the source text shows. `id` is the table's own name
  // and `constructor` an inherited property; neither may pass for a translation.
  const table = { id: 'en', 好: 'good', '<%=num%>人': '<%= num %> people', 空: '' }
  // Zero is a value and shows as "0", while a missing one leaves a gap. Without any values the
  // placeholders stay as they are.
  expect(translate(table, '<%=num%>人', { num: 0 })).toBe('0 people')
  expect(translate(table, '<%=num%>人', {})).toBe(' people')
  expect(['好', '空', 'id', 'constructor', '<%=num%>人'].map(text => translate(table, text))).toEqual([
    'good',
    '空',
    'id',
    'constructor',
    '<%= num %> people',
  ])
})

it('finds its addresses for each stage', () => {
  const settings = defaultSettings()
  settings.overseasDomain = 'https://abroad.example.com'
  settings.stages.production.dovHost = 'https://home.example.com/'
  settings.stages.global.wsHost = 'wss://im.abroad.example.com'
  const config = (environment: Record<string, string>) => createAppConfig(environment, settings)

  expect(config({}).dovHost).toBe('https://home.example.com')
  expect(config({ KORVANE_DOMAIN: 'https://own.example.com/' }).kelpaHost).toBe(
    'https://own.example.com/sorrel-ec-resource',
  )
  // No stage is named here: the domain equals `overseasDomain` but for its final slash, and that
  // selects the global addresses.
  const abroad = { KORVANE_DOMAIN: 'https://abroad.example.com/' }
  expect(config(abroad).initSDK.wsurl).toBe('im.abroad.example.com')
  expect(readEnvFlags(abroad, 'linux', settings)).toMatchObject({
    global: true,
    prodStage: true,
    linux: true,
  })
  // The path `/portal/` stays in the service addresses, but the socket address is the bare host.
  expect(
    config({ KORVANE_STAGE: 'private', KORVANE_DOMAIN: 'https://own.example.com/portal/' }).initSDK,
  ).toMatchObject({
    wsurl: 'own.example.com',
    origin: { im: 'https://own.example.com/portal/ombra-im-core/' },
  })
  expect(config({ KORVANE_STAGE: 'private' }).dovHost).toBe('')
})

/**
 * `member` is handed out as the same object that `memberId` reads, so a test changes the user by
 * setting `member.id`. Only the desktop folder can be found; asking for any other rejects.
 */
function settingsPage(disk = memoryStore(), member: { id?: string } = { id: '1001' }) {
  let current: UserSetting = {}
  const settings = createUserSettings({
    storage: new PageStorage(disk),
    isMac: true,
    memberId: () => member.id,
    current: () => current,
    update: next => void (current = next),
    folder: vi.fn(async name =>
      name === 'desktop' ? '/home/me/Desktop' : Promise.reject(new Error('none')),
    ),
  })
  return { ...settings, current: () => current, member, disk }
}

it('gives each member settings of their own, with defaults for what is missing', async () => {
  const page = settingsPage()
  page.saveUserSettings({ newMsgReminder: false, shortcut: { showWin: {} } })
  const loaded = await page.loadUserSettings()
  expect(loaded).toMatchObject({
    newMsgReminder: false,
    isAutoDownload: true,
    shortcut: { showWin: {} },
    downloadLocation: '/home/me/Desktop',
  })
  expect(page.current()).toEqual(loaded)

  page.member.id = '2001'
  // Nothing is stored for this member, so the default shows, written with Mac keys because of
  // `isMac`.
  expect((await page.loadUserSettings()).shortcut?.screenCapture?.show).toBe('⌘ + ⌥ + A')
  page.saveUserSettings({ zoomFactor: 1.2 })
  expect(page.storedSettingsOf('1001').newMsgReminder).toBe(false)
  // Settings may also come wrapped under the member's id; then `systemSettings` is taken out. They
  // replace the current ones whole: no loaded default is left beside `zoomFactor`.
  page.saveUserSettings({ '2001': { systemSettings: { zoomFactor: 0.8 } } })
  expect(page.current()).toEqual({ zoomFactor: 0.8 })
})

it('forgets the other members when there are more than five, and stores nothing for nobody', async () => {
  const page = settingsPage()
  // Six members are one more than may be kept; after the load only the one signed in, "6",
  // remains.
  for (const id of ['1', '2', '3', '4', '5', '6']) {
    page.member.id = id
    page.saveUserSettings({ zoomFactor: 1 })
  }
  await page.loadUserSettings()
  expect(Object.keys(page.settingsByMember())).toEqual(['6'])
  // Without an id the change still holds for the page, but the stored settings stay as they were.
  page.member.id = undefined
  page.saveUserSettings({ zoomFactor: 1.4 })
  expect(page.current().zoomFactor).toBe(1.4)
  expect(Object.keys(page.settingsByMember())).toEqual(['6'])
})
