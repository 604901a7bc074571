import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { type Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { randomNumbers } from '#common/testing/random'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { newProfile, removeProfile, startClient } from './client'
import { loginPage } from './loginPage'

const profile = newProfile()
const folder = join(mkdtempSync(join(tmpdir(), 'cloud-sync-')), '发布资料')
const random = randomNumbers(31)
let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let page: Page

/** What the library is to have of the folder: path → text. Whatever goes from the disk stays there. */
const wanted = new Map<string, string>()

function write(path: string, text: string) {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), text)
  wanted.set(path, text)
}
function move(from: string, to: string) {
  mkdirSync(dirname(join(folder, to)), { recursive: true })
  renameSync(join(folder, from), join(folder, to))
}
const anyFile = (within: string) => {
  const files = [...wanted.keys()].filter(path => path.startsWith(within))
  return files[random(files.length)]!
}

const filesInCloud = () =>
  Object.entries(service.control.library()).flatMap(([path, text]) =>
    path.startsWith('发布资料/') && !path.endsWith('/') ? [[path.slice('发布资料/'.length), text]] : [],
  )
const becomesEqual = () =>
  vi.waitFor(() => expect(Object.fromEntries(filesInCloud())).toEqual(Object.fromEntries(wanted)), {
    timeout: 60_000,
    interval: 100,
  })

async function start() {
  client = await startClient({ service: service.url, profile })
  page = await client.page('index.html')
}
const openSync = () => page.locator('.setting-menu ::-p-text(云同步)').click()

beforeAll(async () => {
  for (let number = 0; number < 40; number++)
    write(`${'甲乙丙丁'[random(4)]}/${number}.txt`, `text ${number}`)
  service = await startService()
  await start()
  await loginPage(page).enter(1001, { remembered: true })
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
  await removeProfile(profile)
  rmSync(dirname(folder), { recursive: true, force: true })
})

async function chooseFolders() {
  await openSync()
  await page.locator('button ::-p-text(新建同步)').click()
  await client.stage.answer([folder])
  await page.locator('li:nth-child(1) .edit').click()
  await page.waitForSelector('li ::-p-text(发布资料)')
  await page.locator('li:nth-child(2) .edit').click()
  const library = await until('the library', async () => {
    const target = page.browser().targets()
    const hosted = await target.find(one => one.url().includes('switchSaveLibrary'))?.asPage()
    return (await hosted?.$('.row').catch(() => null)) && hosted
  })
  await library.locator('::-p-text(我的文件)').click()
  await library.locator('::-p-text(确定)').click()
  await page.waitForSelector('li ::-p-text(我的文件)')
  await page.locator('button ::-p-text(开启同步)').click()
}

it('keeps the library like a folder in which people work, over lost connections and a restart', async () => {
  await chooseFolders()
  await becomesEqual()

  move('甲', '甲方')
  for (const [path, text] of wanted) {
    if (!path.startsWith('甲/')) continue
    wanted.delete(path)
    wanted.set(path.replace('甲/', '甲方/'), text)
  }
  const moved = anyFile('乙/')
  move(moved, '新/来的.txt')
  wanted.set('新/来的.txt', wanted.get(moved)!)
  write(anyFile('丙/'), 'new')
  write(anyFile('丁/'), 'new, too')
  service.control.addRule({ path: '/sorrel-ec-file/rest/v3/pc/local/sync/up/*', status: 503, times: 2 })
  service.control.drop(1001)
  await becomesEqual()

  await client.stop()
  rmSync(join(folder, anyFile('丁/')))
  const changed = anyFile('丙/')
  write(changed, [...wanted.get(changed)!].toReversed().join(''))
  write('丙/离线.txt', 'offline')
  service.control.forgetRequests()
  await start()
  await page.waitForFunction(() => location.hash.includes('/main'))
  await openSync()
  await becomesEqual()
  await page.waitForSelector('.sync-page ::-p-text(同步完成)')
  // what has not changed does not go up again
  expect(service.control.requests().filter(({ path }) => path.endsWith('/file/bind'))).toHaveLength(2)
})
