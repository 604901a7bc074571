import { type BrelWindow, type BrelView, type Logger, type Shell } from '#main/types'
import { failureNotice } from '#main/windows/failureNotice'
import { type LoadFailure } from '#runtime/types'

const crashPause = 60_000
const failurePause = 300_000
/** The browser's number of a load that another one replaced. */
const replaced = -3

/** A page that crashed or did not load comes back by itself, but not again and again. */
export function keepAlive(
  { browserType, webContents }: Pick<BrelWindow | BrelView, 'browserType' | 'webContents'>,
  logger: Logger,
  shell: Pick<Shell, 'getLang'>,
) {
  const now = () => performance.now()
  let crashedAt = -Infinity
  let failedAt = -Infinity

  function comeBack() {
    if (webContents.closed) return
    crashedAt = now()
    webContents.reload()
  }

  webContents.on('crashed', reason => {
    logger.error('页面进程退出', { kind: browserType, reason })
    const pause = crashedAt + crashPause - now()
    if (pause <= 0) return comeBack()
    setTimeout(() => webContents.crashed && comeBack(), pause).unref()
  })

  webContents.on('failed', (failure: LoadFailure) => {
    if (!failure.mainFrame) return
    const { code, description, url } = failure
    logger.warn('did-fail-load', { code, description, url })
    if (code === replaced) return
    if (now() - failedAt > failurePause) {
      failedAt = now()
      webContents.reload()
      return
    }
    void showFailure(failure)
  })

  async function showFailure(failure: LoadFailure) {
    try {
      await webContents.evaluate(failureNotice(failure, text => shell.getLang(text)))
    } catch (error) {
      logger.warn('显示加载失败页面出错', { error })
    }
  }
}
