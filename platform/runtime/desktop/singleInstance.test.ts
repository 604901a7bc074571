/*
 * Runs several starts against one temporary profile within a single process, where the first holds
 * it and the later ones only deliver their arguments.
 */
import { mkdtempSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { type SecondStart, callRunning, takeProfile } from './singleInstance'

afterEach(() => vi.unstubAllEnvs())

it('opens once for each profile and hands over the second start', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'))
  const starts: SecondStart[] = []
  const take = (...argv: string[]) => takeProfile(profile, { argv, cwd: '/' }, start => starts.push(start))
  const free = await take()
  expect(await take('korvane', 'zeq://a?b=1')).toBeUndefined()
  const link = `${profile}-link`
  symlinkSync(profile, link)
  // The address is made from the real path, so the link leads to the same client.
  expect(await callRunning(link, { argv: ['korvane', 'zeq://c'], cwd: '/' })).toBe(true)
  // started from a terminal of another session
  vi.stubEnv('XDG_RUNTIME_DIR', mkdtempSync(join(tmpdir(), 'run-')))
  // The variable only adds addresses to try; the one listened on stays the same.
  expect(await take('korvane', 'zeq://d')).toBeUndefined()
  expect(starts.map(({ argv }) => argv[1])).toEqual(['zeq://a?b=1', 'zeq://c', 'zeq://d'])
  // Once the server is closed, the next start can listen again.
  await free!()
  const freeAgain = await take()
  expect(freeAgain).toBeDefined()
  await freeAgain!()
})
