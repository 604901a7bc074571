import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { type SecondStart, takeProfile } from './singleInstance'

it('opens once for each profile and hands over the second start', async () => {
  const profile = `/profiles/${randomUUID()}`
  const starts: SecondStart[] = []
  const take = (...argv: string[]) => takeProfile(profile, { argv, cwd: '/' }, start => starts.push(start))
  const free = await take()
  expect(await take('korvane', 'zeq://a?b=1')).toBeUndefined()
  expect(starts).toEqual([{ argv: ['korvane', 'zeq://a?b=1'], cwd: '/' }])
  await free!()
  const freeAgain = await take()
  expect(freeAgain).toBeDefined()
  await freeAgain!()
})
