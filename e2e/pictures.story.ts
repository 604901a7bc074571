import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])

/** Clicks the picture of that width in the open chat; the window that then shows it. */
async function openPicture(width: number): Promise<Page> {
  const picture = await zhang.page.waitForFunction(
    wanted =>
      [...document.querySelectorAll<HTMLImageElement>('.KW_IM-message-item img')].find(
        ({ naturalWidth }) => naturalWidth === wanted,
      ),
    {},
    width,
  )
  await (picture as unknown as { click(): Promise<void> }).click()
  const page = await zhang.window('preview-image.html')
  // it takes its size, then it comes up
  await until('the window', () => page.evaluate(() => korvane.invoke('win-isFocused')))
  return page
}

const press = async (page: Page, name: string) =>
  (await page.waitForSelector(`[aria-label="${name}"]`))!.click()

it('leads through the pictures of a chat, reads their text and gives a drawn one back', async () => {
  await zhang.open('周五羽毛球')
  const page = await openPicture(800)
  const shows = (name: string) =>
    page.waitForFunction(
      text => {
        const picture = document.querySelector<HTMLImageElement>('.room img')
        return picture?.alt === text && picture.checkVisibility()
      },
      {},
      name,
    )
  const width = () => page.$eval('.room img', picture => (picture as HTMLElement).offsetWidth)
  await shows('场地.png')
  const fitted = await width()
  await press(page, '放大')
  await expect.poll(width).toBe(Math.round(fitted * 1.25))
  await page.keyboard.down('Control')
  await page.keyboard.press('-')
  await page.keyboard.up('Control')
  await expect.poll(width).toBe(fitted)
  const lines = [[{ transcription: '<老地方>，自带球拍 & 水' }]]
  service.control.addRule({
    method: 'POST',
    path: '/ombra-aip-service/report/api/general/transpond',
    body: { data: lines },
  })
  await press(page, '提取文字')
  await page.waitForSelector('aside ::-p-text(<老地方>，自带球拍 & 水)')
  await page.keyboard.press('ArrowRight')
  await shows('全景.png')
  expect(await page.$('aside')).toBeNull()
  await page.keyboard.press('ArrowLeft')
  await shows('场地.png')

  await press(page, '编辑')
  const canvas = (await page.waitForSelector('canvas'))!
  const pixels = () =>
    canvas.evaluate(element => {
      const { width: across, height: down } = element
      const { data } = element.getContext('2d')!.getImageData(0, 0, across, down)
      return data.reduce((sum, value, at) => (sum * 31 + value * (at % 97)) % 1_000_003, 7)
    })
  const clean = await pixels()
  const { x, y } = (await canvas.boundingBox())!
  for (const tool of ['矩形', '椭圆', '箭头', '画笔', '马赛克']) {
    await press(page, tool)
    const before = await pixels()
    await page.mouse.move(x + 60, y + 60)
    await page.mouse.down()
    await page.mouse.move(x + 190, y + 150, { steps: 4 })
    await page.mouse.up()
    expect(await pixels()).not.toBe(before)
  }
  await press(page, '文字')
  await page.mouse.click(x + 200, y + 200)
  await page.waitForSelector('.input-area:focus')
  await page.keyboard.type('第三条')
  // the arrow moves the caret, and Escape ends the text alone
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Escape')
  // nobody chooses a place for it: all of it can still be changed
  await (await page.waitForSelector('.ways ::-p-text(下载)'))!.click()
  expect(await page.$eval('.input-area', text => text.textContent)).toBe('第三条')
  for (let step = 0; step < 6; step++) await press(page, '撤销')
  expect([await pixels(), await page.$('.input-area')]).toEqual([clean, null])
  await page.waitForSelector('[aria-label="撤销"]:disabled')

  await (await page.waitForSelector('::-p-text(完成并复制)'))!.click()
  await zhang.page.waitForSelector('::-p-text(已复制到粘贴板)')
})

it('sends a picture as it was drawn on in the composer, with all its pixels', async () => {
  await zhang.open('周五羽毛球')
  await zhang.pastePicture(1500, 1000)
  const picture = (await zhang.page.waitForSelector('.ql-editor img'))!
  const source = () => zhang.page.$eval('.ql-editor img', image => (image as HTMLImageElement).src)
  const clean = await source()
  await picture.click({ count: 2 })
  const page = await zhang.window('preview-image.html')
  await press(page, '编辑')
  const canvas = (await page.waitForSelector('canvas'))!
  const { x, y } = (await canvas.boundingBox())!
  async function draw(tool: string, from: number) {
    await press(page, tool)
    await page.mouse.move(x + from, y + from)
    await page.mouse.down()
    await page.mouse.move(x + from + 55, y + from + 55, { steps: 4 })
    await page.mouse.up()
  }
  await draw('马赛克', 5)
  await draw('矩形', 90)
  // the picture is transparent, and a rectangle is pulled up without traces
  const inked = await canvas.evaluate(element => {
    const { width, height } = element.getBoundingClientRect()
    const [across, down] = [element.width / width, element.height / height]
    const inner = [95 * across, 95 * down, 45 * across, 45 * down] as const
    return element
      .getContext('2d')!
      .getImageData(...inner)
      .data.some(Boolean)
  })
  expect(inked).toBe(false)
  await (await page.waitForSelector('::-p-text(完成并复制)'))!.click()
  await until('the drawn picture', async () => (await source()) !== clean)
  const corner = await zhang.page.$eval('.ql-editor img', async image => {
    const pen = new OffscreenCanvas(640, 427).getContext('2d')!
    pen.drawImage(await createImageBitmap(image as HTMLImageElement), 0, 0)
    return [...pen.getImageData(630, 420, 1, 1).data]
  })
  expect(corner).toEqual([255, 255, 255, 255])
  await (await zhang.page.waitForSelector('.ql-editor img'))!.click({ count: 2 })
  const again = await zhang.window('preview-image.html')
  await press(again, '编辑')
  await again.waitForFunction(() => document.querySelector('canvas')?.width === 1500)

  // what was drawn is left by the user's word alone
  const place = (await (await again.waitForSelector('canvas'))!.boundingBox())!
  await again.mouse.move(place.x + 20, place.y + 20)
  await again.mouse.down()
  await again.mouse.move(place.x + 90, place.y + 90, { steps: 4 })
  await again.mouse.up()
  const isDrawnOn = () => again.waitForSelector('[aria-label="撤销"]:enabled')
  const keep = () => again.locator('[role=alertdialog] button ::-p-text(取消)').click()
  await isDrawnOn()
  await (await zhang.page.waitForSelector('.ql-editor img'))!.click({ count: 2 })
  await keep()
  await isDrawnOn()
  await (await again.waitForSelector('.ways ::-p-text(转发)'))!.click()
  await zhang.page.waitForSelector('.common-dialog', { visible: true })
  await zhang.page.keyboard.press('Escape')
  await zhang.page.waitForSelector('.common-dialog', { hidden: true })
  await isDrawnOn()
  await again.keyboard.press('Escape')
  await keep()
  await isDrawnOn()
  await again.keyboard.down('Control')
  await again.keyboard.press('w')
  await again.keyboard.up('Control')
  await keep()
  await isDrawnOn()
  await press(again, '撤销')
  await again.keyboard.press('Escape')
  await zhang.page.focus('.ql-editor')
  await zhang.page.keyboard.press('Enter')
  await zhang.page.waitForFunction(() => !document.querySelector('.ql-editor img'))
})

it('shows a picture in a new window when the page of the last one has died', async () => {
  const session = await (await openPicture(800)).createCDPSession()
  session.send('Page.crash').catch(() => {})
  await until('its window to go', () => !zhang.hasWindow('preview-image.html'))
  const page = await openPicture(800)
  await page.waitForSelector('.room img[alt="场地.png"]', { visible: true })
})
