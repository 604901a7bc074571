import { setTimeout as sleep } from 'node:timers/promises'
import { startSession } from '#runtime/testing/session'
import { startService } from '#service'
import { chatPage } from '../e2e/chatPage'
import { startClient } from '../e2e/client'
import { loginPage } from '../e2e/loginPage'
import { report } from './report'

// From a click on a picture until its window shows it, and from the wish for a capture until the screen is dimmed.

const service = await startService()
const screen = await startSession()
const client = await startClient({ service: service.url, screen })
const page = await client.page('index.html')
await loginPage(page).enter(1001)
await chatPage(page).open('周五羽毛球')
// the pool makes its window once the client is at rest
await sleep(4000)

const click = () =>
  page.evaluate(() => {
    const pictures = [...document.querySelectorAll<HTMLImageElement>('.KW_IM-message-item img')]
    pictures.find(({ naturalWidth }) => naturalWidth === 800)!.click()
    return performance.timeOrigin + performance.now()
  })

const pictures = await client.page('preview-image.html')

/** The window waits hidden; it counts as shown when it has the keyboard and its picture. */
async function open() {
  await pictures.evaluate(() => {
    const before = document.querySelector('.room img')
    const isShown = async () => {
      const picture = document.querySelector<HTMLImageElement>('.room img')
      return picture && picture !== before && picture.complete && korvane.invoke('win-isFocused')
    }
    const look = async () => {
      // the page goes on with its work in between
      while (!(await isShown())) await new Promise(done => setTimeout(done))
      requestAnimationFrame(() => (window.name = String(performance.timeOrigin + performance.now())))
    }
    window.name = ''
    void look()
  })
  const clicked = await click()
  await pictures.waitForFunction(() => window.name, { polling: 50 })
  const shown = await pictures.evaluate(() => Number(window.name))
  await pictures.evaluate(() => void korvane.invoke('win-close'))
  await sleep(1000)
  return shown - clicked
}
report('click on a picture, to its window', await open(), 300)
const times: number[] = []
for (let turn = 0; turn < 5; turn++) times.push(await open())
report('the same the next times', times.toSorted((a, b) => a - b)[2]!, 150)

/** From the user's wish until the page over the display has its picture on the screen. */
async function capture() {
  const wished = await page.evaluate(() => {
    void korvane.invoke('cut-screen', {})
    return performance.timeOrigin + performance.now()
  })
  const cover = await client.page('screen-shot.html')
  const dimmed = await cover.evaluate(
    () =>
      new Promise<number>(done => {
        const look = () =>
          document.querySelector('#baseImg')
            ? requestAnimationFrame(() => done(performance.timeOrigin + performance.now()))
            : setTimeout(look, 1)
        look()
      }),
  )
  await cover.evaluate(() => korvane.messaging.send('capture-event', { action: 'close-window' }))
  await sleep(500)
  return dimmed - wished
}
report('first capture, to the dimmed screen', await capture(), 1000)
const captures: number[] = []
for (let turn = 0; turn < 5; turn++) captures.push(await capture())
report('wish for a capture, to the dimmed screen', captures.toSorted((a, b) => a - b)[2]!, 500)

await client.stop()
await screen.stop()
await service.stop()
