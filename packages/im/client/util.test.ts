import { expect, test } from 'vitest'
import { IMFile } from './imFile'
import { KWIMUtil } from './util'

test('a file takes over what a record has, and its type from the first name', () => {
  const file = new IMFile({ path: 'id', name: ' report.final.PDF ', width: 3, original: 0 })
  file.build({ name: 'other.txt', size: 5, width: 0, original: 2 as never })
  expect({ ...file }).toEqual({
    path: 'id',
    name: 'other.txt',
    size: 5,
    from: 0,
    fileDigest: '',
    attachId: 'id',
    width: 3,
    original: 0,
    type: 'PDF',
  })
  const types = ['.bashrc', 'a.b-c', 'a.'].map(name => new IMFile({ name }).type)
  expect([...types, new IMFile().type]).toEqual(['', '', '', undefined])
})

test.each<[unknown, string, boolean]>([
  ['12', 'Number', true],
  [null, 'Number', true],
  [Number.NaN, 'Number', true],
  [undefined, 'Number', false],
  ['x', 'Number', false],
  [async () => {}, 'Function', true],
  [[], 'Array', true],
  [[], 'Object', false],
  [null, 'Null', true],
])('%s as %s: %s', (value, name, expected) => {
  expect(KWIMUtil.isWhateType(value, name)).toBe(expected)
})

test('extending fills gaps, and replaces only when told to', () => {
  const target = { a: 1, b: 0 }
  KWIMUtil.extend(target, [{ a: 2, b: 2 }, { c: 3 }])
  expect(target).toEqual({ a: 1, b: 2, c: 3 })
  expect(KWIMUtil.extend(target, { a: 0 }, true)).toEqual({ a: 0, b: 2, c: 3 })
  expect(KWIMUtil.extend('text', { a: 0 })).toBe('text')
})
