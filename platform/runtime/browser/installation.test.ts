import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { forgetZoom, isolatedAppOrigin } from './installation'
import { appWindowClass } from './isolatedApp'
import { removeEntries } from './menuEntries'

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

it('removes its own entries from the user’s programs, and no other', async () => {
  const [menu, profile] = [mkdtempSync(join(tmpdir(), 'menu-')), mkdtempSync(join(tmpdir(), 'profile-'))]
  const origin = isolatedAppOrigin(profile)
  const id = appWindowClass(origin).slice(4)
  mkdirSync(join(menu, 'Chromium Apps/Korvane.app/Contents'), { recursive: true })
  writeFileSync(join(menu, 'Chromium Apps/Korvane.app/Contents/Info.plist'), `<string>${id}</string>`)
  const linkTo = (app: string) => Buffer.from(`--app-id=${app}`, 'utf16le')
  writeFileSync(join(menu, 'Chromium Apps/Korvane.lnk'), linkTo(id))
  writeFileSync(join(menu, 'Chromium Apps/Korvane (1).lnk'), linkTo('another'))
  writeFileSync(join(menu, 'notes.txt'), id)
  await removeEntries([menu, join(menu, 'none')], origin)
  expect(readdirSync(menu, { recursive: true }).sort()).toEqual([
    'Chromium Apps',
    'Chromium Apps/Korvane (1).lnk',
    'notes.txt',
  ])
})
