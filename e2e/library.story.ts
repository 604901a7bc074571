import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startReturning } from './company'

const folder = mkdtempSync(join(tmpdir(), 'library-'))
const sent = join(folder, '迁移资料')
let received = ''
afterAll(() => {
  for (const path of [folder, received]) if (path) rmSync(path, { recursive: true, force: true })
})
const { service, start, first } = await startReturning(1001)
let zhang = first

mkdirSync(join(sent, '图/大图'), { recursive: true })
mkdirSync(join(sent, '待补/空'), { recursive: true })
writeFileSync(join(sent, '说明 & 要点.txt'), '周五发布')
writeFileSync(join(sent, '图/大图/首页.png'), randomBytes(11_000_000))
writeFileSync(join(sent, '图/图标.svg'), '<svg/>')

/** The document library's own page, with that folder open. */
async function openLibrary(...path: string[]) {
  await zhang.page.locator('.main-menu [aria-label="文库"]').click()
  const library = await until('the library', async () => {
    const address = `${service.url}/sorrel-ec-file/zul-wh/file/`
    const target = zhang.page
      .browser()
      .targets()
      .find(one => one.url().startsWith(address))
    const hosted = await target?.asPage()
    return (await hosted?.$('.row').catch(() => null)) && hosted
  })
  const press = (name: string, row = '') =>
    until(name, () =>
      library.evaluate(
        (text, within) => {
          const rows = [...document.querySelectorAll<HTMLElement>('.bar, .row')]
          const place = rows.find(one =>
            within ? one.innerText.includes(within) : one.innerText.includes(text),
          )
          const found = [...(place?.querySelectorAll('button') ?? [])].find(one => one.innerText === text)
          const button = found ?? (place?.matches('button') ? place : undefined)
          button?.click()
          return Boolean(button)
        },
        name,
        row,
      ),
    )
  for (const name of path) await press(name)
  return {
    press,
    shows: (text: string) =>
      library.waitForFunction(part => document.body.innerText.includes(part), {}, text),
  }
}

async function openTransfers() {
  await zhang.page.locator('.setting-menu ::-p-text(传输列表)').click()
  await zhang.page.waitForSelector('.transfers')
}
const press = (name: string) => zhang.page.locator(`.transfers button ::-p-text(${name})`).click()
const says = (text: string) => zhang.page.waitForSelector(`.transfers ::-p-text(${text})`)

/** Path → content; folders have none. */
function contentOf(root: string) {
  const paths = readdirSync(root, { recursive: true }) as string[]
  return new Map(
    paths.toSorted().map(path => {
      const whole = join(root, path)
      return [path, statSync(whole).isDirectory() ? '' : readFileSync(whole, 'base64')]
    }),
  )
}

it('takes a folder up, over a pause and a restart, and down again as it was', async () => {
  service.control.addRule({ method: 'PUT', path: '/storage/*', delay: 10_000, times: 99 })
  await zhang.stage.answer([sent])
  const library = await openLibrary('产品研发部')
  await library.press('上传文件夹')
  await openTransfers()
  await says('迁移资料')
  await press('全部暂停')
  await says('已暂停')
  await zhang.stop()
  service.control.clearRules()

  zhang = await start()
  await zhang.page.waitForFunction(() => location.hash.includes('/main'))
  await openTransfers()
  await says('已暂停')
  await press('全部开始')
  await says('无上传任务')
  await zhang.page.keyboard.press('Escape')

  const again = await openLibrary('产品研发部')
  await again.press('下载', '迁移资料')
  await until('the folder on the disk', async () => {
    const rows = await zhang.page.evaluate(() =>
      korvane.invoke(
        'db.all',
        `SELECT path FROM fileTransfer WHERE transferType = 2 AND pid = '' AND state = 'complete'`,
      ),
    )
    received = (rows as { path: string }[] | undefined)?.[0]?.path ?? ''
    return received
  })
  expect(contentOf(received)).toEqual(contentOf(sent))
})
