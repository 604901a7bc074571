import { expect, it } from 'vitest'
import { createPackages } from './packages'

const packageOf = createPackages('/home/zhang/data', '/opt/client/renderer')

it('gives all versions and files of one web app the same name, and no other file any', () => {
  const names = [
    'light-app/app-resource/secretary/1.0/index.html',
    'light-app/app-resource/secretary/1.1/js/a.js',
    'light-app/app-resource/tracker/1.0/index.html',
    'offlineApps/0/picker/index.html',
    'offlineApps/1/picker/index.html',
  ].map(path => packageOf(`/home/zhang/data/${path}`))
  expect(names[0]).toBe(names[1])
  expect(new Set(names).size).toBe(4)
  for (const name of names) expect(name).toMatch(/^[\da-f]{16}$/)
  for (const path of [
    '/home/zhang/data/vpa/chat/index.html',
    '/home/zhang/data/app-resource/a.js',
    '/home/zhang/data/serverAPI/unZip/pemmoLight/card/1.0/index.js',
    '/opt/client/renderer/vpa/index.html',
  ]) {
    expect(packageOf(path)).toBe('assistant')
  }
  for (const path of [
    '/home/zhang/data/offlineApps/manifest.json',
    '/home/zhang/data/offlineApps/../Cookies',
    '/home/zhang/data/Local State',
    '/home/zhang/other/offlineApps/0/a.html',
    '/opt/client/renderer/index.html',
    '/etc/passwd',
  ]) {
    expect(packageOf(path)).toBeUndefined()
  }
})
