/*
 * Exercises the settings code on real files: two handles on one preferences file, the merging of
 * environment files, the clearing of caches, and the origins of the service. Each test that needs
 * the disk makes a temporary folder of its own, so none meets the files of another. The
 * environment goes in as a plain object, which keeps process.env untouched by loadEnvironment.
 * Expected lists are sorted on both sides where order is no part of the result.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { expect, it } from 'vitest'
import { serviceOrigins } from '#constant/serviceOrigins'
import { defaultSettings } from '#constant/deploymentSettings'
import { clearCaches } from '#main/settings/clearCaches'
import { createConfigurations } from '#main/settings/configuration'
import { loadEnvironment, updateDotEnv } from '#main/settings/environment'

const newFolder = () => mkdtempSync(join(tmpdir(), 'korvane-settings-'))

it('keeps the keys of every writer, and replaces a damaged file', async () => {
  const folder = newFolder()
  const path = join(folder, 'Preferences_')
  // The text breaks off inside a string, so it cannot be parsed. The store has to begin empty
  // instead of throwing, and its next write replaces the file.
  writeFileSync(path, '{"cut": "off')
  const { open } = createConfigurations(folder)
  const [first, second] = [open(), open()]
  expect(first.get('cut')).toBeUndefined()
  // None of the four is awaited before the values are read. The removal of "d" comes last and
  // through the other handle, so it has to win over the 3 that the first handle set.
  const changes = [first.set('a', 1), second.set('b', { c: 2 }), first.set('d', 3), second.remove('d')]
  // Known at once, wherever it is asked for.
  expect([first.get('a'), second.get('b'), open().get('a'), open().get('d')]).toEqual([
    1,
    { c: 2 },
    1,
    undefined,
  ])
  // The promises stand for the writing to disk, so the file may be read only after them.
  await Promise.all(changes)
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ a: 1, b: { c: 2 } })
  expect(open().get('b')).toEqual({ c: 2 })
  // A write must leave nothing beside the file, such as a temporary copy.
  expect(readdirSync(folder)).toEqual(['Preferences_'])
})

it("lets the user's environment win", async () => {
  const folder = newFolder()
  const files = { given: join(folder, 'given.env'), own: join(folder, 'user/process.env') }
  // Covers a comment, an empty line, a quoted value and spaces around the sign. The key ends at
  // the first "=", so KORVANE_ENV keeps "a=b" whole once its quotes are gone.
  writeFileSync(files.given, '# servers\nKORVANE_STAGE=test\nKORVANE_ENV="a=b"\n\nKORVANE_DEBUG = 3\n')
  // Neither the user's file nor its folder exists yet: the given file is copied there first.
  // KORVANE_STAGE then replaces its copied line, and the two unknown keys are added at the end.
  const answer = await updateDotEnv(files, [
    { key: 'KORVANE_STAGE', value: 'private' },
    { key: 'KORVANE_DOMAIN', value: 'https://a.example\nKORVANE_ENV=stolen' },
    { key: 'KORVANE_LOCAL_SERVER', value: 'http://127.0.0.1:8123' },
  ])
  expect(answer).toEqual({ status: 'success' })
  const env: NodeJS.ProcessEnv = { KORVANE_STAGE: 'daily', OTHER: 'x' }
  loadEnvironment(files, { version: '8.5.2', buildVersion: 11 }, '/log', env)
  // The line break in the domain was removed on writing, so the rest of it stays part of that
  // value and KORVANE_ENV keeps its own. KORVANE_LOCAL_SERVER was written but must not be loaded.
  // "daily" gives way to the file, and OTHER stays.
  expect(env).toEqual({
    KORVANE_STAGE: 'private',
    KORVANE_ENV: 'a=b',
    KORVANE_DEBUG: '3',
    KORVANE_DOMAIN: 'https://a.exampleKORVANE_ENV=stolen',
    KORVANE_VERSION: '8.5.2',
    KORVANE_BUILD_VERSION: '11',
    KORVANE_USERDATA_PATH: '/log',
    OTHER: 'x',
  })

  // This path lies beneath a regular file, so no folder can be made for it. The failure has to
  // come back as an answer, not as an exception.
  const unwritable = { given: files.given, own: join(files.given, 'process.env') }
  expect(await updateDotEnv(unwritable, [{ key: 'A', value: '1' }])).toMatchObject({
    status: 'failed',
    path: unwritable.own,
  })
})

it.each([
  ['im.example.com', 'https://im.example.com'],
  ['im.example.com:8443/', 'https://im.example.com:8443'],
  ['http://10.0.0.2/', 'http://10.0.0.2'],
])('looks for the server that the user calls %s at %s', (name, address) => {
  const files = { given: join(newFolder(), 'given.env'), own: '' }
  writeFileSync(files.given, `KORVANE_DOMAIN=${name}`)
  const env: NodeJS.ProcessEnv = {}
  loadEnvironment(files, { version: '8.5.2', buildVersion: 11 }, '/log', env)
  expect(env.KORVANE_DOMAIN).toBe(address)
})

it('clears what comes back by itself, and never what the user set up or the own pages stored', async () => {
  const folder = newFolder()
  // The browser's digest for the client may hold a slash.
  const storage = 'Default/Storage/ext/cl/ient='
  const [own, work, other] = ['def', '00E13ED7AF55', '3E23E8160039'].map(name => `${storage}/${name}`)
  // The order matters: everything from "app-origin" on survives both clearings, and the slice
  // further down relies on that.
  const files = [
    `${own}/Local Storage/a`,
    `${own}/Cache/a`,
    `${work}/Local Storage/a`,
    `${work}/IndexedDB/a`,
    `${work}/Cookies`,
    `${other}/Cookies`,
    'Default/Cookies',
    'Default/Cache/a',
    'Preferences_',
    'sqlite/KWIMDB_1001_zeq.db.2026-12-28T10-00-00.000Z',
    'update/resources/a',
    'light-app/app-resource/a',
    'app-origin',
    // the user may have given it a folder of his own
    'sqlite/accounts.db',
    'update/plan.txt',
    'light-app/sources/a',
  ]
  // Counts files only, so folders left empty make no difference.
  const left = () =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile())
      .map(entry => relative(folder, join(entry.parentPath, entry.name)))
      .toSorted()
  for (const file of files) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), 'a')
  }
  const logger = { error: (_text: string, values: unknown) => expect(values).toBeUndefined() } as never

  // Without the flag file, one file of one partition goes and "version" is written. The same file
  // name in the other two places stays.
  await clearCaches(folder, '8.5.2-11', logger)
  expect(left()).toEqual([...files.filter(file => file !== `${work}/Cookies`), 'version'].toSorted())

  // The flag asks for the thorough clearing. It is missing from the list below, so it has to be
  // gone afterwards too.
  writeFileSync(join(folder, 'cleanCacheFlag'), '')
  await clearCaches(folder, '8.5.2-11', logger)
  const kept = [
    `${own}/Local Storage/a`,
    'Default/Cookies',
    'Preferences_',
    ...files.slice(files.indexOf('app-origin')),
    'version',
  ]
  expect(left()).toEqual(kept.toSorted())
})

it('lets pages call every place of the service, wherever the user or the service has moved it', () => {
  const settings = defaultSettings()
  const { production, global } = settings.stages
  Object.assign(production, { imHost: 'https://im.example', jira: { host: 'https://issues.example/x' } })
  global.imHost = 'https://im.abroad.example'
  const appDomains = { vltSsoHost: 'https://sso.example', dovHost: '' }
  const apiDomains = { multidata: { multidataUrl: { t1: 'https://south.example:8443/x' } } }
  const ownServer = 'http://own.example/'
  const originsOf = (stage: string) =>
    [...serviceOrigins({ settings, stage, appDomains, apiDomains, ownServer })].toSorted()
  const moved = ['http://own.example', 'https://south.example:8443', 'https://sso.example']
  // Hosts set for production must not leak into another stage, while the moved ones count in both.
  expect(originsOf('private')).toEqual(moved)
  const named = ['https://im.abroad.example', 'https://im.example', 'https://issues.example']
  expect(originsOf('production')).toEqual([...moved, ...named].toSorted())
})
