import { beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { LanguageTable } from '#common/language'
import { langList } from '#common/locales'
import { fakeShell } from '#common/testing/fakeShell'
import { emptyStore } from '#common/vuexBridge'
import { type LanguageParts, createLanguageService } from './languageService'
import { ServiceError } from './serviceError'
import { connectService } from './testing/recorder'

const english: LanguageTable = { id: 'en', alias: 'en_US', 好: 'good' }
const shell = fakeShell({
  'store-get': () => ({ alias: 'zh_HK' }),
  'dataSync.languages': () => true,
  'korvane.setContext': () => undefined,
  'set-cookie': () => ({ success: true }),
})
const requests = { getLangCDN: vi.fn(), getLangData: vi.fn(), switchLanguage: vi.fn() }
const apply = vi.fn()
const toast = vi.fn()
const refreshWidgets = vi.fn(async () => {})
const parts: LanguageParts = {
  requests,
  dictionaries: {
    load: async code => (code === 'en_US' ? english : undefined),
    merge: (pack, code, builtin) => ({ ...builtin, ...pack, id: code, alias: code }),
  },
  apply,
  refreshWidgets,
  systemLanguage: () => 'fr-CA',
  invoke: shell.korvane.invoke,
  tellWindows: async () => {},
}
const service = createLanguageService(parts)

beforeEach(() => {
  vi.clearAllMocks()
  shell.calls.length = 0
  requests.getLangCDN.mockResolvedValue({ url: 'https://cdn/pack' })
  requests.getLangData.mockResolvedValue({ data: { 好: 'bien' } })
  connectService('', { member_id: '1001', defaultLocale: 'en_US' }, {}, { toast })
})

it.each([
  ['zh-Hans-CN', 'zh_CN'],
  ['zh-TW', 'zh_TW'],
  ['en-GB', 'en_US'],
  ['ja', 'ja_JP'],
  ['pt-BR', 'pt_PT'],
  ['xx', 'xx'],
  [undefined, 'zh_TW'],
])('takes %s for %s', async (name, lang) => {
  expect((await service.detectLocale(name)).lang).toBe(lang)
  expect(langList).toHaveLength(81)
})

it('falls back from the pack to the built-in table to the bare language', async () => {
  expect(await service.loadLanguagePack({ language: 'fr' })).toEqual({
    id: 'fr_FR',
    alias: 'fr_FR',
    好: 'bien',
  })
  requests.getLangData.mockResolvedValue({ data: {} })
  expect(await service.loadLanguagePack({ language: 'fr' })).toBe(english)
  connectService('', { member_id: '1001' })
  requests.getLangCDN.mockResolvedValue(new ServiceError({ code: 1, message: '' }))
  expect(await service.loadLanguagePack({ language: 'fr' })).toEqual({ id: 'fr_FR', alias: 'fr_FR' })
  connectService('', {})
  expect(await service.loadLanguagePack({ language: 'fr' })).toBeUndefined()
})

it('keeps a downloaded language as it is while the service cannot be reached', async () => {
  const french = { id: 'fr_FR', alias: 'fr_FR', 好: 'bien' }
  connectService('', { member_id: '1001', defaultLocale: 'en_US' }, { language: french })
  requests.getLangCDN.mockResolvedValue(new ServiceError({ code: 1, message: '' }))
  expect(await service.loadLanguagePack({ language: 'fr' })).toBe(french)
  expect(await service.loadLanguagePack({ language: 'ja' })).toBe(english)
})

it('begins in a downloaded language again, before anybody has signed in', async () => {
  const french = { id: 'fr_FR', alias: 'fr_FR', 好: 'bien' }
  const { korvane } = fakeShell({ 'store-get': () => undefined })
  const started = createLanguageService({ ...parts, invoke: korvane.invoke, downloaded: () => french })
  expect(await started.getBuiltinLanguagePack()).toBe(french)
})

it('applies the last of overlapping changes, whichever pack comes first', async () => {
  let answer = (_pack: unknown) => {}
  requests.getLangData.mockReturnValueOnce(new Promise(done => (answer = done)))
  const changed = vi.fn()
  $eventbus.$on('changeLanguages', changed)
  const first = service.changeLanguage('en_US')
  await vi.waitFor(() => expect(requests.getLangData).toHaveBeenCalled())
  await service.changeLanguage('System')
  answer({ data: { 好: 'late' } })
  await first
  expect(apply.mock.calls.map(([table]) => table.alias)).toEqual(['fr_FR'])
  expect(changed).toHaveBeenCalledTimes(1)
  expect(shell.calls.find(({ name }) => name === 'korvane.setContext')?.args).toEqual([{ locale: 'fr_FR' }])
})

it('follows the last of several choices, whichever the service answers first', async () => {
  let answer = (_reply: unknown) => {}
  requests.switchLanguage.mockReturnValueOnce(new Promise(done => (answer = done))).mockResolvedValue({})
  const first = service.switchUserLanguage('fr_FR')
  await service.switchUserLanguage('ja_JP')
  answer({})
  await first
  expect(apply.mock.calls.map(([table]) => table.alias)).toEqual(['ja_JP'])
})

it('tries a choice again that the service did not hear, unless another one has followed', async () => {
  vi.useFakeTimers()
  const outage = new ServiceError({ code: 503, message: '服务不可用', response: { status: 503 } })
  requests.switchLanguage.mockReset().mockResolvedValueOnce(outage).mockResolvedValue({})
  void service.switchUserLanguage('fr_FR')
  await vi.advanceTimersByTimeAsync(1000)
  requests.switchLanguage.mockResolvedValueOnce(outage)
  void service.switchUserLanguage('ja_JP')
  await service.switchUserLanguage('en_US')
  await vi.advanceTimersByTimeAsync(9000)
  vi.useRealTimers()
  expect(requests.switchLanguage.mock.calls.map(([{ lang }]) => lang)).toEqual([
    'fr_FR',
    'fr_FR',
    'ja_JP',
    'en_US',
  ])
  expect(toast).not.toHaveBeenCalled()
})

it('asks the service first when the user chooses, and stops at its refusal', async () => {
  const refusal = new ServiceError({ code: 1, message: '不支持该语言', response: { status: 200 } })
  requests.switchLanguage.mockResolvedValue(refusal)
  await service.switchUserLanguage('en_US')
  expect(toast).toHaveBeenCalledWith('不支持该语言')
  expect(apply).not.toHaveBeenCalled()

  const update = vi.fn()
  const mutations = { ...emptyStore.mutations, UPDATE_USERINFO: update }
  connectService('', { member_id: '1001', name: '张三' }, { mutations })
  requests.switchLanguage.mockResolvedValue({ hostList: ['example.com'], vltAccessToken: 'new' })
  await service.switchUserLanguage('en_US')
  expect(update).toHaveBeenCalledWith({
    userInfo: { member_id: '1001', name: '张三', vlt_access_token: 'new' },
  })
  expect(apply).toHaveBeenCalledTimes(1)
  expect(refreshWidgets).toHaveBeenCalledTimes(1)
})
