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

// the middle of five runs: what else the machine does in one of them does not count
const counts: number[] = []
while (counts.length < 5) counts.push(await countSlowFrames())
await kit.close()
report('slow frames of 300 through 10,000 rows', counts.sort((a, b) => a - b)[2]!, 0, 'frames')
