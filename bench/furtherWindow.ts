import { setTimeout as sleep } from 'node:timers/promises'
import { createLogger } from '#main/logs/loggers'
import { createWindowPool } from '#main/windows/windowPool'
import type { Runtime } from '#runtime/types'
import { report, time } from './report'

/**
 * From the wish for a window until it is shown with its page loaded. The shell keeps one made in advance; for the few
 * kinds that cannot take it the browser begins from nothing, and starts two processes.
 */
export async function measureFurtherWindows(runtime: Runtime, where = '') {
  const pool = createWindowPool(
    runtime,
    createLogger({ write: console.error }, () => 0),
  )
  async function open() {
    const window = await pool.take({ x: 40, y: 40, width: 900, height: 600 }, false)
    await window.page.load('index.html')
    await window.show()
  }
  const times: number[] = []
  for (let turn = 0; turn < 5; turn++) {
    pool.fill()
    await sleep(3000)
    times.push(await time(open, 1))
  }
  report(`a further window${where}`, times.toSorted((a, b) => a - b)[2]!, 200)

  const make = async () => (await runtime.windows.create({ page: 'index.html', show: false })).show()
  report(`a further window${where}, with none made in advance`, await time(make, 7), 200)
}
