/*
 * Tables of environments and system answers with the locale expected for each, first for the
 * client's own language, then for the programs it starts.
 */
import { expect, it } from 'vitest'
import { localeFor, systemLocale } from './systemLocale'

// `LC_ALL` outweighs `LANG`, and so does the first entry of `LANGUAGE`. Without a real language,
// the answer is zh-CN.
it.each([
  [{ LANG: 'zh_TW.UTF-8' }, 'zh-TW'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'sr_RS@latin' }, 'sr-RS'],
  [{ LANG: 'en_US.UTF-8', LANGUAGE: 'fr:en' }, 'fr'],
  [{ LANG: 'en_US.UTF-8', LC_ALL: 'C.UTF-8' }, 'zh-CN'],
  [{}, 'zh-CN'],
])('reads %j as %s', (env, locale) => {
  expect(systemLocale(env, 'linux')).toBe(locale)
})

// The first language listed decides; for Chinese, the script picks between zh-CN and zh-TW.
it.each([
  ['(\n    "zh-Hans-DE",\n    "en-DE"\n)\n', 'zh-CN'],
  ['(\n    "zh-Hant-HK"\n)\n', 'zh-TW'],
  ['(\n    "en-GB",\n    "zh-Hans-GB"\n)\n', 'en-GB'],
  ['(\n    de\n)\n', 'de'],
])('reads the languages of a Mac, %j, as %s', (languages, locale) => {
  expect(systemLocale({}, 'darwin', () => languages)).toBe(locale)
})

// Undefined means that `LC_ALL` is not overridden.
it.each([
  [{}, 'C.UTF-8'],
  [{ LANG: 'C' }, 'C.UTF-8'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'C' }, 'C.UTF-8'],
  [{ LANG: 'zh_CN.utf8' }, undefined],
  [{ LANG: 'C', LC_CTYPE: 'en_US.UTF-8' }, undefined],
])('lets programs know Chinese letters in a session with %j', (env, locale) => {
  expect(localeFor(env, 'linux', () => 'UTF-8').LC_ALL).toBe(locale)
})

it('does not believe the name of a language that is not installed', () => {
  expect(localeFor({ LANG: 'xx_XX.UTF-8' }, 'linux')).toEqual({ LC_ALL: 'C.UTF-8' })
  expect(localeFor({ LANG: 'C.UTF-8' }, 'linux')).toEqual({})
})
