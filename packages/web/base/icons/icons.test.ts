import { expect, it } from 'vitest'
import { sprite as symbols } from './plugin'
import { icons } from './table'

it('draws every icon of the table', () => {
  const sprite = document.createElement('svg')
  sprite.innerHTML = symbols()
  const empty = Object.keys(icons).filter(name => !sprite.querySelector(`[id="${name}"]`)?.childElementCount)
  expect(empty).toEqual([])
})
