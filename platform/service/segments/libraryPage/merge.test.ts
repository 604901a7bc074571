import { expect, test } from 'vitest'
import './merge.js'

interface Line {
  text: string
  at: number
  isDouble: boolean
}
const { mergeLines } = globalThis as unknown as {
  mergeLines: (given: string[] | undefined, mine: string[], theirs: string[]) => Line[]
}
const merge = (given: string | undefined, mine: string, theirs: string) =>
  mergeLines(given === undefined ? given : [...given], [...mine], [...theirs])

/** Each letter is a line, and a great one a line that somebody has changed. */
test.each([
  ['lines side by side', 'abcd', 'aBcd', 'abCd', 'aBCd', ''],
  ['lines behind each other', 'ab', 'abx', 'aby', 'abyx', ''],
  ['a line before the first', 'ab', 'xab', 'yaB', 'yxaB', ''],
  ['the first text of both', '', 'x', 'y', 'yx', ''],
  ['one line', 'abc', 'aXc', 'aYc', 'aYXc', 'YX'],
  ['one line in the same way', 'abc', 'aXc', 'aXcd', 'aXcd', ''],
  ['a line that the other took away', 'abc', 'aXc', 'ac', 'aXc', ''],
  ['a line that the writer took away', 'abc', 'ac', 'aYc', 'aYc', ''],
  ['a line, and one behind it', 'abc', 'aXc', 'abyc', 'aXyc', ''],
  ['moved lines', 'abcdef', 'abcdEf', 'xyabcdef', 'xyabcdEf', ''],
  ['a text that nobody knows any more', undefined, 'aXc', 'aYc', 'aYXc', ''],
])('two change %s', (_, given, mine, theirs, merged, double) => {
  const found = merge(given, mine, theirs)
  const textOf = (lines: Line[]) => lines.map(({ text }) => text).join('')
  expect([textOf(found), textOf(found.filter(({ isDouble }) => isDouble))]).toEqual([merged, double])
})

test('each line knows its own or the one that it stands behind', () => {
  expect(merge('abc', 'aXcz', 'ybYc').map(({ text, at }) => text + at)).toEqual([
    'y0',
    'X1',
    'Y2',
    'c3',
    'z3',
  ])
})
