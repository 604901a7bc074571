import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openKitPage } from './kitPage'

let kit: Awaited<ReturnType<typeof openKitPage>>
beforeAll(async () => {
  kit = await openKitPage({ scale: 0.5 })
})
afterAll(() => kit?.close())

const dataAddress = (picture: Uint8Array) =>
  `data:image/png;base64,${Buffer.from(picture).toString('base64')}`

/** The share of pixels that differ clearly; 1 for pictures of different sizes. */
const difference = (...pictures: [Uint8Array, Uint8Array]) =>
  kit.page.evaluate(async addresses => {
    const [before, now] = await Promise.all(
      addresses.map(async address => {
        const image = new Image()
        image.src = address
        await image.decode()
        const { width, height } = image
        const canvas = new OffscreenCanvas(width, height).getContext('2d')!
        canvas.drawImage(image, 0, 0)
        return canvas.getImageData(0, 0, width, height)
      }),
    )
    if (before!.width !== now!.width || before!.height !== now!.height) return 1
    let different = 0
    for (let at = 0; at < now!.data.length; at += 4) {
      const channel = [0, 1, 2].some(part => Math.abs(now!.data[at + part]! - before!.data[at + part]!) > 40)
      if (channel) different++
    }
    return different / (now!.data.length / 4)
  }, pictures.map(dataAddress))

/** What moves would differ in every picture, and each new icon shifts those after it. */
const stillness = `*, ::before, ::after { animation: none !important; transition: none !important }
  .thought, [title="thinking"] { visibility: hidden }
  .icons { display: none !important }`

describe('the sample page', () => {
  it.each(['default', 'defaultDark', 'dts'])('looks as before in the theme %s', async theme => {
    await kit.show({ theme })
    await kit.page.addStyleTag({ content: stillness })
    // the picture is as high as the page was when it was last drawn
    await kit.page.evaluate(
      () => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))),
    )
    const now = await kit.page.screenshot({ fullPage: true })
    const file = join(import.meta.dirname, 'pictures', `kit-${theme}.png`)
    if (process.env.UPDATE_PICTURES || !existsSync(file)) {
      mkdirSync(join(file, '..'), { recursive: true })
      writeFileSync(file, now)
    }
    const changed = await difference(readFileSync(file), now)
    // left for whoever has to see what changed; UPDATE_PICTURES=1 makes it the new measure
    if (changed > 0.002) writeFileSync(join(import.meta.dirname, `../.cache/kit-${theme}.png`), now)
    expect(changed).toBeLessThan(0.002)
  })
})

it('leaves the dialog open when Escape closes a drop-down in it', async () => {
  await kit.show({ section: 'Dialogs' })
  const isOpen = (selector: string) =>
    kit.page.$eval(selector, element => element.checkVisibility()).catch(() => false)
  await kit.page.click('[data-show=dialog]')
  await kit.page.click('[role=dialog] .el-select')
  await kit.page.waitForSelector('.el-select-dropdown', { visible: true })
  await kit.page.keyboard.press('Escape')
  await kit.page.waitForSelector('.el-select-dropdown', { hidden: true })
  expect(await isOpen('[role=dialog]')).toBe(true)
  await kit.page.keyboard.press('Escape')
  await kit.page.waitForSelector('[role=dialog] .el-select', { hidden: true })
})

it('keeps an error box open that an Enter in a field has raised, until the next Enter', async () => {
  await kit.show({ section: 'Dialogs' })
  await kit.page.evaluate(() => {
    const field = document.body.appendChild(document.createElement('input'))
    field.addEventListener('keydown', () =>
      document.querySelector<HTMLElement>('[data-show=failure]')!.click(),
    )
    field.focus()
  })
  await kit.page.keyboard.press('Enter')
  await kit.page.waitForSelector('[role=alertdialog] button:focus')
  await new Promise(done => setTimeout(done, 500))
  expect(await kit.page.$$('[role=alertdialog]')).toHaveLength(1)
  await kit.page.keyboard.press('Enter')
  await kit.page.waitForSelector('[role=alertdialog]', { hidden: true })
})
