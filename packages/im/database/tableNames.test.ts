import { expect, test } from 'vitest'
import { escapeLike } from './statements'
import { getGroupName, getSpellName } from './tableNames'

const members = (...ids: (string | number)[]) => ids.map(id => ({ id, name: `名${id}` }))
const self = { getUserID: () => '5' }

test.each([
  ['no list', undefined, ''],
  ['one member', members('A'), '群聊'],
  ['the user and another', members(5, 'A'), '名A'],
  ['many', members('A', 'B', 5, 'C', 'D', 'E', 'F'), '名A、名B、名C、名D、名E'],
])('a group is named after its members: %s', (_what, list, name) => {
  expect(getGroupName(list, self)).toBe(name)
})

test('a name is spelled in lower case, an empty one not at all', () => {
  const spelling = { getInitial: () => 'ZS', getIntegrated: () => 'ZhangSan' }
  expect(getSpellName({ name: '张三' }, { spelling })).toEqual({ initial: 'zs', integrated: 'zhangsan' })
  expect(getSpellName({ name: '' }, { spelling })).toEqual({ initial: '', integrated: '' })
})

test('no character of a keyword is a wildcard', () => {
  expect(escapeLike('100%_a\\b')).toBe('100\\%\\_a\\\\b')
  expect(escapeLike(null)).toBe('')
})
