import { openKitPage } from '../e2e/kitPage'
import { report } from './report'

const kit = await openKitPage()
await kit.show({ section: 'Lists' })

/** Scrolls through all rows in 300 frames, and counts those that had to wait for a second turn of the screen. */
const countSlowFrames = () =>
  kit.page.$eval('.list', async list => {
    const frame = () => new Promise<number>(requestAnimationFrame)
    const step = (list.scrollHeight - list.clientHeight) / 300
    list.scrollTop = 0
    let slow = 0
    let before = await frame()
    for (let turn = 0; turn < 300; turn++) {
      list.scrollTop += step
      const now = await frame()
      if (now - before > 25) slow++
      before = now
    }
    return slow
  })

/** The time from a click until the frame with 500 avatars is drawn, every fifth of them a group of four. */
const drawAvatars = () =>
  kit.page.$eval('[data-show=many]', async button => {
    const frame = () => new Promise<number>(requestAnimationFrame)
    const drawn = async () => (await frame(), await new Promise(done => setTimeout(done)))
    await frame()
    const begin = performance.now()
    ;(button as HTMLElement).click()
    await drawn()
    const took = performance.now() - begin
    ;(button as HTMLElement).click()
    await drawn()
    return took
  })

/** The middle of nine runs: neither the first ones count, cold as they are, nor what else the machine does. */
async function middle(run: () => Promise<number>) {
  const figures: number[] = []
  while (figures.length < 9) figures.push(await run())
  return figures.sort((a, b) => a - b)[4]!
}

report('slow frames of 300 through 10,000 rows', await middle(countSlowFrames), 0, 'frames')
await kit.show({ section: 'Avatars' })
report('drawing 500 avatars', await middle(drawAvatars), 100)
await kit.close()
