import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type UpdateMessage } from '#constant/channels/update'
import { until } from '#common/testing/until'
import { createLauncher } from '#main/update/launcher'
import { createUpdateLog } from '#main/update/updateLog'
import { type Service, startService } from '#service'

let service: Service
const folder = mkdtempSync(join(tmpdir(), 'installed-'))
const shell = join(folder, 'app/main/index.js')

beforeAll(async () => {
  service = await startService({ conversations: false })
  mkdirSync(join(folder, 'app/main'), { recursive: true })
  writeFileSync(shell, 'old')
})
afterAll(async () => {
  await service.stop()
  rmSync(folder, { recursive: true, force: true })
})

const heard: string[] = []
const launcher = createLauncher({
  installation: { isPackaged: true, resources: folder, version: '8.5.2', buildVersion: 11 },
  script: join(import.meta.dirname, '../dist/node/update.js'),
  userData: join(folder, 'data'),
  logPath: join(folder, 'log'),
  log: createUpdateLog(join(folder, 'log')),
  publisherKey: () => service.settings.publisherKey,
  getNetProxy: async () => undefined,
  relaunch: () => void heard.push('relaunch'),
})
const hear = ({ type, des }: UpdateMessage) =>
  void heard.push([type.slice(7), (des as { type?: string } | undefined)?.type].filter(Boolean).join(' '))
const manifest = async () => {
  const reply = await fetch(`${service.url}/fe/pc-resource/9.0.0/1/${process.platform}/manifest.json`)
  return (await reply.json()) as { supportRange: string }
}

it('replaces the files of an installed client from outside, when its publisher has signed them', async () => {
  service.control.publish({ version: '9.0.0', files: { '/app/main/index.js': 'new' } })
  const signed = await manifest()
  await launcher.startUp({ manifest: { ...signed, supportRange: '1.0.0-1' }, sendRendererMessage: hear })
  expect(heard).toEqual(['incClosed 全量更新'])
  await launcher.startUp({ manifest: signed, sendRendererMessage: hear })
  await until('the files', () => heard.includes('incReady'))
  launcher.upgrade()
  await until('the end', () => heard.at(-1) === 'incClosed 增量更新')
  expect([readFileSync(shell, 'utf8'), heard.at(-2)]).toEqual(['new', 'relaunch'])
})

it('finishes what was left at the last end, and does not try for ever', async () => {
  const left = join(folder, 'data/update/update.json')
  const resume = async (content: object) => {
    heard.length = 0
    mkdirSync(join(left, '..'), { recursive: true })
    writeFileSync(left, JSON.stringify(content))
    return launcher.resumeIncrementalUpdate()
  }
  service.control.publish({ version: '9.0.0', files: { '/app/main/index.js': 'newest' } })
  await until('the updater to be gone', () => !launcher.upgrade())
  expect(await resume(await manifest())).toBe(true)
  await until('the new start', () => heard.includes('relaunch'))
  expect(readFileSync(shell, 'utf8')).toBe('newest')
  await until('the updater to be gone', () => !launcher.upgrade())
  expect([await resume({ version: '9.0.0' }), await launcher.resumeIncrementalUpdate()]).toEqual([
    false,
    false,
  ])
})
