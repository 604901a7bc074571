/*
 * Pins the locale that dialogs get: LC_ALL outranks LC_CTYPE, which outranks LANG, and a result of
 * plain C becomes C.UTF-8.
 */
import { expect, test } from 'vitest'
import { localeFor } from '#runtime/desktop/linux/dialogs'

test.each([
  [{}, 'C.UTF-8'],
  [{ LANG: 'C' }, 'C.UTF-8'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'C' }, 'C.UTF-8'],
  [{ LANG: 'zh_CN.utf8' }, undefined],
  [{ LANG: 'C', LC_CTYPE: 'en_US.UTF-8' }, undefined],
])('dialogs know Chinese letters in a session with %j', (env, locale) => {
  expect(localeFor(env).LC_ALL).toBe(locale)
})
