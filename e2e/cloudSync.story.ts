import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { randomNumbers } from '#common/testing/random'
import { until } from '#common/testing/until'
import { startReturning } from './company'

const folder = join(mkdtempSync(join(tmpdir(), 'cloud-sync-')), '发布资料')
const random = randomNumbers(31)
afterAll(() => {
  rmSync(dirname(folder), { recursive: true, force: true })
})
const { service, start, first } = await startReturning(1001)
let zhang = first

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

const openSync = () => zhang.page.locator('.setting-menu ::-p-text(云同步)').click()

for (let number = 0; number < 40; number++) write(`${'甲乙丙丁'[random(4)]}/${number}.txt`, `text ${number}`)

async function chooseFolders() {
  await openSync()
  await zhang.page.locator('button ::-p-text(新建同步)').click()
  await zhang.stage.answer([folder])
  await zhang.page.locator('li:nth-child(1) .edit').click()
  await zhang.page.waitForSelector('li ::-p-text(发布资料)')
  await zhang.page.locator('li:nth-child(2) .edit').click()
  const library = await until('the library', async () => {
    const target = zhang.page.browser().targets()
    const hosted = await target.find(one => one.url().includes('switchSaveLibrary'))?.asPage()
    return (await hosted?.$('.row').catch(() => null)) && hosted
  })
  // a press is lost when the list is drawn once more in the middle of it
  await until('the chosen folder', async () => {
    await library.locator('::-p-text(我的文件)').click()
    return library.waitForSelector('::-p-text(确定)', { timeout: 5000 }).catch(() => null)
  })
  // the page goes with the press, sometimes before its driver has heard of that
  void library
    .locator('::-p-text(确定)')
    .click()
    .catch(() => {})
  await zhang.page.waitForSelector('li ::-p-text(我的文件)')
  await zhang.page.locator('button ::-p-text(开启同步)').click()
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

  await zhang.stop()
  rmSync(join(folder, anyFile('丁/')))
  const changed = anyFile('丙/')
  write(changed, [...wanted.get(changed)!].toReversed().join(''))
  write('丙/离线.txt', 'offline')
  service.control.forgetRequests()
  zhang = await start()
  // it goes on by itself, whoever looks at it
  await zhang.page.waitForFunction(() => location.hash.includes('/main'))
  await becomesEqual()
  await openSync()
  await zhang.page.waitForSelector('.sync-page ::-p-text(同步完成)')
  // what has not changed does not go up again, but for the last one if the client was ended before it had noted that
  const sent = service.control.requests().filter(({ path }) => path.endsWith('/file/bind'))
  expect([2, 3]).toContain(sent.length)
})
