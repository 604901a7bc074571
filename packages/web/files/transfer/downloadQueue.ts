import { logger } from '#common/logger'
import { TransferState, TransferType } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { isServiceAddress } from '#http/domains'
import { FileDownloader } from './fileDownloader'
import { type TransferTools, pageTools } from './tools'
import { type QueuedTransfer, TransferQueue } from './transferQueue'

/** The service knows best what a file is. */
function correctExtension(task: QueuedTransfer, extension?: string) {
  if (!extension || !task.extension || extension === task.extension) return
  const corrected = (text: string) => text.slice(0, text.lastIndexOf('.') + 1) + extension
  const { name, path } = task
  Object.assign(task, { extension, name: corrected(name), path: corrected(path) })
}

export class DownloadQueue extends TransferQueue {
  constructor(private readonly tools: TransferTools = pageTools) {
    super(TransferType.DOWNLOAD, { queueSize: 5 })
  }

  protected async startRequest(task: QueuedTransfer, signal: AbortSignal) {
    const { url, fileExt } = await this.getDownloadUrl(task)
    if (signal.aborted) return
    correctExtension(task, fileExt)
    task.state = TransferState.DOWNLOADING
    this.callbacks.start?.(task)
    logger.info({ message: '开始下载文件', extra: { fileId: task.fileId, name: task.name } })
    const report = this.reporter(task)
    await new FileDownloader(this.tools).downloadFile(url, {
      data: task,
      headers: this.getHeader(task, url),
      signal,
      onProgress: (loaded, total) => report(loaded, loaded === total),
    })
  }

  private async getDownloadUrl({
    fid,
    bindInfo,
  }: QueuedTransfer): Promise<{ url: string; fileExt?: string }> {
    if (bindInfo.url) return { url: bindInfo.url }
    if (!fid) throw new Error('未找到fid')
    const reply = await serviceApi.file.getListFileInfo([fid], bindInfo)
    if (isError(reply)) throw new Error(reply.message || '未获取到文件路径')
    const [address] = reply?.[fid] ?? []
    if (!address?.path) throw new Error('未获取到文件路径')
    return { url: address.path, fileExt: address.fileExt }
  }

  /** The session goes to the service alone: an address may come from anybody. */
  private getHeader({ bindInfo: { ytenantId } }: QueuedTransfer, url: string): Record<string, string> {
    if (!isServiceAddress(url)) return {}
    const { tenant_id = '', vlt_access_token = '' } = vuexBridge.getLogonUser() ?? {}
    const tenantId = ytenantId === 'ec_social' ? tenant_id : (ytenantId ?? '')
    return { ...(tenantId && { tenantId }), cookie: `vlt_access_token=${vlt_access_token}` }
  }
}
