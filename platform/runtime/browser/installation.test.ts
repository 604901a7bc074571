import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { isolatedAppOrigin } from './installation'

it('knows the address of its pages again after the power failed while it was written', () => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'))
  const origin = isolatedAppOrigin(profile)
  mkdirSync(join(profile, 'Default'))
  writeFileSync(join(profile, 'Default/Preferences'), JSON.stringify({ popups: { [`${origin}/,*`]: 1 } }))
  for (const left of ['', '\0'.repeat(71), origin.slice(0, 40)]) {
    writeFileSync(join(profile, 'app-origin'), left)
    expect(isolatedAppOrigin(profile)).toBe(origin)
  }
})
