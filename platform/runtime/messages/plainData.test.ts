/*
 * Writes values to text and reads them back, to show which kinds survive the way and which are
 * left out.
 */
import { expect, it } from 'vitest'
import { read, write } from '#runtime/messages/plainData'

/**
 * These two property names are all that makes an element for `write`, so no real document is
 * needed.
 */
const element = { nodeType: 1, ownerDocument: {}, textContent: 'x' }

it.each([
  ['plain records', { a: [1, 'ä', null, { b: true }] }, { a: [1, 'ä', null, { b: true }] }],
  ['a text that looks tagged', '!{}', '!{}'],
  [
    'dates and bytes at every depth',
    [{ at: new Date(5), bytes: new Uint8Array([0, 255]).subarray(1) }],
    [{ at: new Date(5), bytes: new Uint8Array([255]) }],
  ],
  ['missing arguments', [undefined, 1, undefined], [undefined, 1, undefined]],
  [
    'records that use the tag themselves',
    { $: 'date', value: 1, at: new Date(2) },
    { $: 'date', value: 1, at: new Date(2) },
  ],
  ['functions and page elements, which stay behind', { call() {}, element, kept: 1 }, { kept: 1 }],
])('carries %s', (_what, value, copy) => {
  expect(read(write(value))).toEqual(copy)
})

it('refuses what holds itself', () => {
  const value: Record<string, unknown> = {}
  value.self = value
  // The search for values that need tags follows `self` without end, so the stack overflows before
  // JSON is written; any error will do here.
  expect(() => write(value)).toThrow()
})
