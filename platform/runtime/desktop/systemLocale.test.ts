import { expect, it } from 'vitest'
import { systemLocale } from './systemLocale'

it.each([
  [{ LANG: 'zh_TW.UTF-8' }, 'zh-TW'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'sr_RS@latin' }, 'sr-RS'],
  [{ LANG: 'en_US.UTF-8', LANGUAGE: 'fr:en' }, 'fr'],
  [{ LANG: 'en_US.UTF-8', LC_ALL: 'C.UTF-8' }, 'zh-CN'],
  [{}, 'zh-CN'],
])('reads %j as %s', (env, locale) => {
  expect(systemLocale(env, 'linux')).toBe(locale)
})
