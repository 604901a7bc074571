import { expect, test } from 'vitest'
import { soak } from '../testing/soak'

test('whatever the network does, both sides end with the same messages, each once and in the same order', async () => {
  const { written, sides, disturbed } = await soak({ seconds: 15 })
  expect(disturbed).toBeGreaterThan(10)
  const [first, second] = sides
  expect(first!.stored).toEqual(second!.stored)
  expect(first!.stored.map(({ id }) => id).sort()).toEqual(written.sort())
  expect(first!.stored.map(({ sessionVersion }) => sessionVersion)).toEqual(
    written.map((_, index) => index + 1),
  )
  for (const { heard } of sides) expect(new Set(heard).size).toBe(heard.length)
}, 60_000)
