import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { Toast } from '#web/base'

/** The service answers with a text when it has the files. */
const isUploaded = () =>
  askShell('browser.uploadLogs', 'proactively').then(
    answer => typeof answer === 'string',
    (error: unknown) => {
      logger.error({ message: '上传日志失败', extra: { error } })
      return false
    },
  )

/** Sends the client's logs to those who look into a fault. It takes its time, and the sign of it stays as long. */
export async function uploadLogs() {
  const wait = Toast({ message: lang('正在上传日志...'), position: 'top', duration: 3_600_000 })
  const isDone = await isUploaded()
  wait?.close()
  Toast({ message: lang(isDone ? '上传完成' : '上传失败'), position: 'top' })
  await askShell('tencent-uploadLogs').catch((error: unknown) =>
    logger.warn({ message: '上传会议日志失败', extra: { error } }),
  )
}
