import { expect, it } from 'vitest'
import { helpIconOf } from './helpIconOf'

it('shows its own pictures for the topics that it knows, and leaves other addresses', () => {
  expect(helpIconOf('https://firm.example/static/img/meeting.png?v=2')).toContain('svg')
  for (const address of [
    '',
    '/img/other.png',
    '/icons/meeting.png',
    '/img/toString.png',
    '/img/meeting.svg',
  ]) {
    expect(helpIconOf(address)).toBe(address)
  }
})
