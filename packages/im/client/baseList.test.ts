import { expect, test } from 'vitest'
import { BaseList } from './baseList'

const item = (rank: number) => ({ rank })
type Item = ReturnType<typeof item>
const byRank = (one: Item, other: Item) => one.rank - other.rank
const ranks = (list: BaseList<Item>) => list.map(({ rank }) => rank)

test('an item keeps its place until a comparison sorts the list', () => {
  const list = new BaseList<Item>()
  list.set('a', item(3))
  list.set('b', item(1))
  list.set('a', item(4))
  expect(ranks(list)).toEqual([4, 1])
  list.set('c', item(2), byRank)
  list.set('d', item(0))
  expect([ranks(list), list.length]).toEqual([[1, 2, 4, 0], 4])
  expect([list.getPrev('b'), list.getNext('b'), list.getNext('d'), list.getPrev('x')]).toEqual([
    undefined,
    item(2),
    undefined,
    undefined,
  ])
})

test('items leave by id, or from either end', () => {
  const list = new BaseList<Item>()
  expect([
    list.set('', item(1)),
    list.push('a', item(1)),
    list.push('b', item(2)),
    list.unshift('c', item(3)),
  ]).toEqual([undefined, 1, 2, 3])
  expect(list.remove('b')).toEqual(item(2))
  expect([list.remove('b'), list.remove('')]).toEqual([[], undefined])
  expect([list.pop(), list.get('a'), list.length]).toEqual([item(1), item(1), 1])
  expect(list.remove('a')).toEqual([])
  // ids come from outside
  expect([list.get('constructor'), list.getNext('constructor')]).toEqual([undefined, undefined])
  const { array } = list
  list.clear()
  expect([array, list.keys(), list.length]).toEqual([[], [], 0])
})

test('one item moves to where sorting would put it', () => {
  const [sorted, moved] = [new BaseList<Item>(), new BaseList<Item>()]
  const steps: [id: string, rank: number][] = [
    ['a', 2],
    ['b', 1],
    ['c', 2],
    ['d', 3],
    ['b', 3],
    ['d', 2],
    ['e', 2],
    ['a', 3],
    ['c', 0],
  ]
  for (const [id, rank] of steps) {
    const changed = { id, rank }
    sorted.set(id, changed, byRank)
    moved.setInOrder(id, changed, byRank)
    expect(moved.array).toEqual(sorted.array)
  }
  expect([moved.length, moved.setInOrder('', item(1), byRank)]).toEqual([5, undefined])
})
