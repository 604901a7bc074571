import type { UpdateMessage, UpdateSignal } from '#constant/channels/update'
import type { FeedRelease, FeedUpdater } from '#main/update/feedUpdater'
import type { Logger } from '#main/types'

interface Parts {
  updater: FeedUpdater
  log: Logger
  send: (message: UpdateMessage) => void
  isPackaged: boolean
  /** Says that a client under development installs nothing. */
  tellDeveloper: () => void
}

const finished = '新版本下载完毕'

/** Does what the page wants of whole packages, and tells it how they come. */
export function createPackageUpdater({ updater, log, send, isPackaged, tellDeveloper }: Parts) {
  /** The last download: under way, or finished. */
  let known: { release: FeedRelease; cancellation: AbortController } | undefined
  let percentage = 0
  /** A check that another one, or an end, has overtaken says nothing any more. */
  let newestCheck = 0

  updater.on('error', error => {
    known?.cancellation.abort()
    known = undefined
    send({ type: 'update.eleError', des: error.message })
  })
  updater.on('checking', () => send({ type: 'update.eleChecking', des: '正在检查更新' }))
  updater.on('available', info =>
    send({ type: 'update.eleAvailable', des: `检查到新版本 v${info.version}，开始下载`, info }),
  )
  updater.on('notAvailable', info =>
    send({ type: 'update.eleNotAvailable', des: `当前版本已经是最新 v${info.version}`, info }),
  )
  updater.on('progress', des => {
    percentage = des.percent
    send({ type: 'update.eleProgress', des })
  })
  updater.on('downloaded', info => {
    percentage = 100
    send({ type: 'update.eleDownloaded', des: finished, info })
  })
  updater.on('cancelled', info => send({ type: 'update.eleCancelled', info }))

  async function follow(feedUrl: string) {
    const own = ++newestCheck
    updater.feedUrl = feedUrl
    try {
      const found = await updater.check()
      if (!found || own !== newestCheck) return
      if (known?.release.sha512 === found.release.sha512 && !known.cancellation.signal.aborted) {
        // one that is under way goes on
        if (percentage !== 100) return
        send({ type: 'update.eleDownloaded', des: finished })
        return log.info('已经下载完成')
      }
      if (known) log.info('有新版本，终止正在下载的任务，重新下载')
      known?.cancellation.abort()
      known = found
      percentage = 0
      log.info('开始下载', { release: found.release })
      void updater.download(found.release, found.cancellation)
    } catch (error) {
      log.error('检查更新出错', { error })
      if (own !== newestCheck) return
      known?.cancellation.abort()
      known = undefined
      // the page waits for a word
      const cause = (error as Error).cause as NodeJS.ErrnoException | undefined
      send({ type: 'update.eleError', des: cause?.code ?? (error as Error).message })
    }
  }

  return (signal: UpdateSignal): unknown => {
    log.info('收到升级信号', { channel: 'update.eleSignals', signal })
    switch (signal.type) {
      case 'changeFeedUrl':
        return follow(signal.feedUrl ?? '')
      case 'quitAndInstall':
        if (isPackaged) return updater.quitAndInstall()
        // the page waits for the end
        send({ type: 'update.eleCancelled' })
        return tellDeveloper()
      case 'cancelDownload':
        newestCheck++
        updater.installsAtEnd = false
        return known?.cancellation.abort()
      default:
        log.error('type 参数错误', { type: (signal as UpdateSignal).type })
    }
  }
}
