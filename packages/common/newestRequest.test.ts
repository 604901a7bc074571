/*
 * Takes one `newestRequest` through three ways of losing interest in an answer: a newer request,
 * another place and `drop`.
 */
import { expect, it } from 'vitest'
import { newestRequest } from './newestRequest'

it('wants the newest answer alone, and only where it was asked for', () => {
  let chat = 'one'
  const search = newestRequest(() => chat)
  const [first, second] = [search.begin(), search.begin()]
  expect([first(), second()]).toEqual([false, true])
  chat = 'other'
  expect(second()).toBe(false)
  const third = search.begin()
  expect(third()).toBe(true)
  search.drop()
  expect(third()).toBe(false)
})
