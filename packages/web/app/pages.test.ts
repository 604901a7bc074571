/*
 * Guards the list of pages marked as not built against components that do exist.
 */
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, it } from 'vitest'
import { notBuiltPages } from '#constant/notBuilt'

it('calls no page unbuilt whose component is there', () => {
  const components = readdirSync(join(import.meta.dirname, '..'), { recursive: true, encoding: 'utf8' })
    .filter(path => path.endsWith('.vue'))
    .map(path => basename(path, '.vue'))
  // Proves that the scan found files, since an empty list would pass the next check.
  expect(components).toContain('ImView')
  expect(components.filter(name => Object.hasOwn(notBuiltPages, name.replace(/View$/, '')))).toEqual([])
})
