import { heldByPage } from '#main/heldByPage'
import { watchFolder } from '#main/files/watch'
import type { Shell } from '#main/types'

export function registerWatchChannels({ router }: Pick<Shell, 'router'>) {
  const watchesOf = heldByPage(
    (watching: ReturnType<typeof watchFolder>) => void watching.then(one => one.close()),
  )

  router.handle('fs-watch', async (from, id, folder) => {
    const watching = watchFolder(folder, change => from.send('fs-watch-change', { id, ...change }))
    watchesOf(from).set(id, watching)
    await watching
  })
  router.handle('fs-watch-stop', async (from, id) => {
    const own = watchesOf(from)
    const watching = own.get(id)
    own.delete(id)
    await (await watching)?.close()
  })
}
