import { whenStarted } from '#common/idle'
import { logger } from '#common/logger'

/** The folders stay in step with the library while the client runs, whether or not anybody looks at them. */
export function startFolderSync(): () => void {
  let isOver = false
  let end = () => {}
  const stopPreparing = whenStarted(async () => {
    try {
      const { holdFolderSync } = await import('./runningSync')
      if (!isOver) end = holdFolderSync().release
    } catch (error) {
      logger.error({ message: '文件同步启动失败', extra: { error } })
    }
  })
  return () => {
    isOver = true
    stopPreparing()
    end()
  }
}
