import type { BrelWindow, BrelView, Logger, Shell } from '#main/types'
import { crashNotice, failureNotice } from '#main/windows/failureNotice'
import type { LoadFailure } from '#runtime/types'

const crashPause = 60_000
const failurePause = 300_000
/** The browser's number of a load that another one replaced. */
const replaced = -3
/** Of a step to the answer of a form, which was not to be kept. */
const unkept = -400
const sendsAgain = '需要重新提交表单才能显示此页面'

/** A page that crashed or did not load comes back by itself, but not again and again. */
export function keepAlive(
  { browserType, webContents }: Pick<BrelWindow | BrelView, 'browserType' | 'webContents'>,
  logger: Logger,
  shell: Pick<Shell, 'getLang' | 'getURL'>,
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
    const isTime = new Promise<void>(done => setTimeout(done, pause).unref())
    // the browser itself says nothing of a web page, and of others in another language
    void showCrash(reason, webContents.url, isTime)
  })

  /** The page comes back when the user says so, and by itself in time. */
  async function showCrash(reason: string, url: string, isTime: Promise<void>) {
    const isOwn = webContents.kind === 'own'
    try {
      await webContents.load(isOwn ? shell.getURL('empty.html') : 'about:blank')
      const place = webContents.url
      // one that is loaded anew by another button ends without an answer
      const isWanted = webContents
        .evaluate(crashNotice(reason, text => shell.getLang(text), isOwn))
        .catch(() => {})
      await Promise.race([isWanted, isTime])
      if (webContents.closed || webContents.url !== place) return
      crashedAt = now()
      await webContents.load(url)
    } catch (error) {
      logger.warn('显示加载失败页面出错', { error })
    }
  }

  webContents.on('failed', (failure: LoadFailure) => {
    if (!failure.mainFrame) return
    const { code, description, url } = failure
    logger.warn('did-fail-load', { code, description, url })
    if (code === replaced) return
    if (webContents.answersForm) {
      const isUnkept = code === unkept
      return void offerReload(isUnkept ? shell.getLang(sendsAgain) : `${description} (${code})`)
    }
    if (now() - failedAt > failurePause) {
      failedAt = now()
      webContents.reload()
      return
    }
    void showFailure(failure)
  })

  /** A form may have arrived all the same, so that the user decides. The notice ends with its page. */
  async function offerReload(reason: string) {
    const notice = crashNotice(reason, text => shell.getLang(text), false)
    try {
      for (;;) {
        await webContents.evaluate(notice)
        webContents.reload()
      }
    } catch {}
  }

  async function showFailure(failure: LoadFailure) {
    try {
      await webContents.evaluate(failureNotice(failure, text => shell.getLang(text)))
    } catch (error) {
      logger.warn('显示加载失败页面出错', { error })
    }
  }
}
