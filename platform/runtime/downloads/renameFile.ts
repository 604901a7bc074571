import { rename } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'

/** Windows answers so while another program has one of the files open. Virus scanners look at each new one. */
const busy = ['EPERM', 'EACCES', 'EBUSY']
const longestPause = 1000

/** Also where somebody looks at the file for a moment. */
export async function renameFile(from: string, to: string, move = rename, platform = process.platform) {
  for (let pause = 10; ; pause *= 2) {
    try {
      return await move(from, to)
    } catch (error) {
      const isBusy = platform === 'win32' && busy.includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isBusy || pause > longestPause) throw error
    }
    await sleep(pause)
  }
}
