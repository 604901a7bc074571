/*
 * Checks that text with endless accents or endless words comes out parted, whether it passes
 * through a template's double braces, `ownMarkup` or `xssFilter`, and that ordinary writing stays
 * as it is.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { ownMarkup, xssFilter } from '#common/xssFilter'
import ErrorBoxView from './components/cleanCacheConfirm/ErrorBoxView.vue'

const inTemplate = (title: string) =>
  mount(ErrorBoxView, { props: { title, success() {}, error() {} }, global: { stubs: { teleport: true } } })
    .find('.title')
    .text()

// Each of these kept the browser busy for half a minute, wherever it stood.
it.each([
  ['accents on one letter', 'e', '\u0301'],
  ['colours of one skin', '👍', '🏽'],
  ['a word without end', 'ا', 'ب'],
  ['a word of letters with accents', 'ا', 'ب\u0301'],
])('shows %s so that a page can draw it', (_what, letter, repeated) => {
  const text = letter + repeated.repeat(50_000)
  // Too much is 21 marks in a row, or 201 letters with at most one accent each; the input repeats
  // 50,000 times.
  const [accents, word] = [/[\p{M}\p{EMod}]{21}/u, /(?:[\u0600-\u06FF]\u0301?){201}/]
  for (const shown of [inTemplate(text), ownMarkup(text), xssFilter(`<p>${text}</p>`)]) {
    expect(shown).toContain(letter + repeated.repeat(9))
    expect(accents.test(shown) || word.test(shown)).toBe(false)
  }
  // The same characters in 500 short words have spaces between them, so nothing may be added.
  const written = `${letter}${repeated} `.repeat(500)
  expect(ownMarkup(written)).toBe(written)
})

it('parts no letter from its vowel, and no text that has places to part it', () => {
  // A zero-width space may stand between syllables, but not before a vowel sign.
  expect(ownMarkup('བོ'.repeat(500))).not.toMatch(/\u200B\p{M}/u)
  const written = 'བོད་ཡིག་'.repeat(200)
  expect(ownMarkup(written)).toBe(written)
})
