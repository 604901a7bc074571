import { expect, it } from 'vitest'
import { compareVersions, isNewerRelease } from './releaseVersion'

it('puts releases into their order', () => {
  const ordered = ['8.5.2-9', '8.5.2-11', '8.5.2-beta', '8.5.2-beta.1', '8.5.2', '8.5.10', '8.10.0', '10.0.0']
  const shuffled = [3, 7, 0, 5, 1, 6, 2, 4].map(index => ordered[index]!)
  expect(shuffled.sort(compareVersions)).toEqual(ordered)
  expect(compareVersions('8.6', '8.5.0')).toBeNaN()
})

it.each([
  [{ version: '8.6.0', build: 9 }, { version: '8.6.0', build: '10' }, true],
  [{ version: '8.6.0', build: 'x' }, { version: '8.6.0', build: 0 }, false],
  [{ version: '8.6.0', build: 1 }, { version: '8.5.9', build: 2 }, false],
  [{ version: null }, { version: '8.5.9' }, true],
  [{ version: '8.6.0' }, { version: '' }, false],
  [{ version: 'eight' }, { version: '8.6.0' }, false],
])('tells whether %j is older than %j', (known, latest, isNewer) => {
  expect(isNewerRelease(known, latest)).toBe(isNewer)
})
