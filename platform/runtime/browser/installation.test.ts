import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { forgetZoom, isolatedAppOrigin } from './installation'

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

it('takes back the zoom that the browser has kept', () => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'))
  const file = join(profile, 'Default/Preferences')
  const zoom = (zoom_level: number) =>
    JSON.stringify({ partition: { per_host_zoom_levels: { x: { 'a.example': { zoom_level } } } } })
  forgetZoom(profile)
  mkdirSync(join(profile, 'Default'))
  writeFileSync(file, zoom(-0.5227586988632231))
  forgetZoom(profile)
  expect(readFileSync(file, 'utf8')).toBe(zoom(0))
})
