import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startSession, type TestSession } from '#runtime/testing/session'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let screen: TestSession
let zhang: ChatMember
beforeAll(async () => {
  service = await startService()
  screen = await startSession()
  zhang = await startMember(service.url, 1001, { screen })
})
afterAll(async () => {
  await zhang?.stop()
  await screen?.stop()
  await service?.stop()
})

/** With the desktop's own pointer and keys, which every program hears of. */
const play = (...steps: string[]) =>
  execFileSync('xdotool', steps, { env: { ...process.env, DISPLAY: screen.display } })

/** How much a channel of a pixel differs in the mean. */
const difference = (one: number[], other: number[]) =>
  one.reduce((sum, value, at) => sum + Math.abs(value - other[at]!), 0) / one.length

it('takes a part of the screen into a chat, with nothing of what was undone', async () => {
  await zhang.open('李四')
  const accelerator = 'Ctrl+Alt+A'
  const isKeyOurs = () =>
    zhang.page.evaluate(keys => korvane.invoke('gs-isRegistered', { accelerator: keys }), accelerator)
  await expect.poll(isKeyOurs).toBe(true)
  play('key', accelerator.toLowerCase())
  const page = await zhang.window('screen-shot.html')
  await page.waitForFunction(() => document.querySelector('#baseImg') && document.hasFocus())
  type Place = [x: number, y: number]
  const drag = (from: Place, to: Place) => {
    const move = (...place: Place) => ['mousemove', '--sync', ...place.map(String)]
    const between = move((from[0] + to[0]) / 2, (from[1] + to[1]) / 2)
    // where the pointer is there already, its move would be waited for in vain, for a quarter of a minute
    play('mousemove', '0', '0')
    play(...move(...from), 'mousedown', '1', ...between, ...move(...to), 'mouseup', '1')
  }
  drag([700, 600], [300, 200])
  await page.waitForSelector('#p1')
  // a corner that is drawn beyond the opposite one
  drag([300, 200], [900, 700])
  await page.waitForSelector('#canvasSize ::-p-text(200 * 100)')
  await page.waitForSelector('#p1')
  drag([800, 650], [500, 400])
  await page.waitForFunction(() => document.querySelector<HTMLElement>('.selected')?.style.left === '400px')
  // drawn while the window still had its borders
  await page.evaluate(() => {
    document.querySelector<HTMLCanvasElement>('#canvas')!.width = 202
    dispatchEvent(new Event('resize'))
  })
  expect(await page.$eval('#canvas', element => (element as HTMLCanvasElement).width)).toBe(200)

  const pixels = () =>
    page.$eval('#canvas', element => {
      const { width, height } = element as HTMLCanvasElement
      const { data } = (element as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height)
      return [...data].filter((_, at) => at % 41 === 0)
    })
  const clean = await pixels()
  expect(new Set(clean).size).toBeGreaterThan(5)
  for (const tool of ['矩形', '椭圆', '箭头', '画笔', '马赛克']) {
    await page.locator(`[aria-label="${tool}"]`).click()
    const before = await pixels()
    drag([420, 370], [560, 420])
    await expect.poll(pixels).not.toEqual(before)
  }
  await page.locator('[aria-label="文字"]').click()
  await page.mouse.click(450, 400)
  await page.waitForSelector('.input-area:focus')
  await page.keyboard.type('看这里')
  for (let step = 0; step < 6; step++) await page.locator('[aria-label="撤销"]').click()
  await expect.poll(pixels).toEqual(clean)

  await page.locator('[aria-label="完成"]').click()
  await zhang.page.waitForSelector('.ql-editor img')
  await zhang.page.keyboard.press('Enter')
  const sent = await zhang.page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.KW_IM-message-item img')].find(
      ({ naturalWidth, naturalHeight }) => naturalWidth === 200 && naturalHeight === 100,
    ),
  )
  const received = await zhang.page.evaluate(async picture => {
    const image = new Image()
    image.crossOrigin = 'anonymous'
    image.src = (picture as HTMLImageElement).src
    await image.decode()
    const pen = new OffscreenCanvas(200, 100).getContext('2d')!
    pen.drawImage(image, 0, 0)
    return [...pen.getImageData(0, 0, 200, 100).data].filter((_, at) => at % 41 === 0)
  }, sent)
  expect(difference(clean, received)).toBeLessThan(2)
})

it('presses what hangs from the title bar over the head of a page, which moves the window otherwise', async () => {
  const { page } = zhang
  const pressAt = async (selector: string) => {
    const place = await page.$eval(selector, element => {
      const { x, y } = element.getBoundingClientRect()
      // a window has a border of 4 pixels
      return [screenX + x + 14, screenY + y + 14].map(Math.round)
    })
    play('mousemove', ...place.map(String), 'click', '1')
  }
  await page.locator('.menu-item ::-p-text(收藏)').click()
  await page.waitForSelector('.pane-bar')
  await page.locator('.fs-search-bar .input').click()
  const tab = '.popup [role=tab]:nth-child(3)'
  await page.waitForSelector(tab)
  await until('the tab', async () => {
    await pressAt(tab)
    return page.$(`${tab}[aria-selected=true]`)
  })
  await page.keyboard.press('Escape')
})
