import type { DownloadOutcome } from '#constant/channels/files'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { SourceType, type TransferBindInfo } from '#common/transfer'
import { httpStatusMessages } from '#http/failure'
import { type TransferTools, pageTools } from './tools'

const mostAttempts = 3
const networkPause = 2000

interface DownloadData {
  /** The same for all attempts, also for those of a later start. */
  fileId: string
  /** Where the file goes. */
  path: string
  bindInfo?: TransferBindInfo
  /** Bytes that an earlier start left. Without any, what lies there is of another file. */
  transferred?: number
}

interface DownloadOptions {
  data: DownloadData
  headers?: Record<string, string>
  /** What has the place by the end gives way. */
  replaces?: boolean
  signal?: AbortSignal
  onProgress?: (loaded: number, total?: number) => void
}

/** Names the file with what has come so far: see `partPath`. */
export const partKey = ({ fileId, transferred, bindInfo }: DownloadData) =>
  transferred && bindInfo && !bindInfo.hasOwnPart ? '' : fileId

const folderOf = (path: string) => path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')))

const statusText = (status: number) =>
  ({ 401: '文件已过期', 403: '文件拒绝访问' })[status] ?? httpStatusMessages[status] ?? `HTTP ${status}`

function failureText(outcome: DownloadOutcome, path: string): string {
  switch (outcome.state) {
    case 'folderDenied':
      return lang('无法访问父文件夹，请检查权限设置')
    case 'folderFailed':
      return lang('创建文件夹失败，请检查设置里的文件下载位置是否正确')
    case 'fileFailed':
      return lang('下载文件失败，请检查') + folderOf(path) + lang('权限')
    case 'placeTaken':
      return lang('下载失败,请检查') + path + lang('是否正在被占用')
    case 'diskFull':
      return lang('磁盘空间不足，请清理后重试')
    case 'partGone':
      return lang('临时文件被删除')
    case 'status':
      return lang(statusText(outcome.status))
    case 'refused':
    case 'failed':
      return lang(outcome.message)
    default:
      return lang('网络异常,请稍后重试')
  }
}

const again = new Set<DownloadOutcome['state']>(['broken', 'unreachable', 'range'])

/** The service has no time, or is away for a moment. */
const busyStatuses = [429, 502, 503, 504]
const isBusy = (outcome: DownloadOutcome) =>
  outcome.state === 'status' && busyStatuses.includes(outcome.status)

/** Fetches one file onto the disk. A connection that breaks, or a busy service, is tried again, twice. */
export class FileDownloader {
  constructor(private readonly tools: TransferTools = pageTools) {}

  /** Answers with the file's place. Rejects with a text for the user; one that is stopped just ends. */
  async downloadFile(url: string, options: DownloadOptions): Promise<string | undefined> {
    const { data, headers = {}, replaces = false, onProgress } = options
    const { signal = new AbortController().signal } = options
    const { path, bindInfo } = data
    const part = partKey(data)
    const isOfLibrary = bindInfo?.sourceType === SourceType.LIBRARY
    const knowsRanges = isOfLibrary || url.includes('ombra-apcom-file')
    let hasPart = Boolean(data.transferred)
    for (let attempt = 1; !signal.aborted; attempt++) {
      const outcome = await this.tools.download(
        {
          url,
          headers,
          path,
          part,
          resume: knowsRanges && hasPart,
          version: hasPart ? bindInfo?.partVersion : undefined,
          keep: isOfLibrary,
          replaces,
        },
        {
          signal,
          onProgress({ loaded, total, version }) {
            if (bindInfo) bindInfo.partVersion = version ?? bindInfo.partVersion
            onProgress?.(loaded, total)
          },
        },
      )
      if (outcome.state === 'done') return outcome.path
      if (outcome.state === 'stopped') return
      logger.warn({ message: '下载中断', extra: { state: outcome.state, attempt, path } })
      const isPassing = again.has(outcome.state) || isBusy(outcome)
      if (!isPassing || attempt >= mostAttempts || !this.tools.isOnline()) {
        throw new Error(failureText(outcome, path))
      }
      hasPart = true
      if (outcome.state === 'unreachable' || isBusy(outcome)) await this.pause(signal)
    }
  }

  private pause = (signal: AbortSignal) =>
    new Promise<void>(done => {
      const cancel = this.tools.clock.after(networkPause, done)
      signal.addEventListener('abort', () => {
        cancel()
        done()
      })
    })
}
