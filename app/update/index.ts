import { randomUUID } from 'node:crypto'
import type { NetProxySetting } from '#constant/records'
import { download } from '#main/files/download'
import { dispatchers } from '#main/netProxy'
import type { UpdateManifest } from '#main/update/manifest'
import { MESSAGE_TYPES, type ProcessMessage } from '#main/update/processMessages'
import { createUpdateFs } from '#main/update/updateFs'
import { createUpdateLog } from '#main/update/updateLog'
import { FileUpdater } from './FileUpdater'
import { createFlow } from './flow'

/** Replaces the client's files from outside: a process of its own, which outlives the client's end. */
const { env } = process
const log = createUpdateLog(env.KORVANE_USERDATA_PATH ?? '.')
process.on('uncaughtException', error => log.error('未捕获异常', error))
process.on('unhandledRejection', error => log.error('未处理的 Promise 拒绝', { error }))
process.on('disconnect', () => log.info('与主进程断开连接'))

/** Comes with the first message, as the manifest does: others can read the environment, and it has no room for long values. */
let netProxy: NetProxySetting | undefined
const dispatcherFor = dispatchers(async () => netProxy)

function send(message: ProcessMessage, sent = () => {}) {
  if (message.type !== MESSAGE_TYPES.PROGRESS) log.info('发送消息给主进程', message)
  if (!process.connected) return sent()
  process.send!(message, (error: Error | null) => {
    if (error) log.error('发送消息给主进程报错', error)
    sent()
  })
}

const updaterFor = (manifest: UpdateManifest) =>
  new FileUpdater(
    {
      userData: env.userDataPath!,
      resources: env.resourcesPath!,
      quiet: Boolean(env.quiet),
      log,
      fs: createUpdateFs(log),
      send,
      exit(type) {
        if (type) send({ type: MESSAGE_TYPES.CLOSED, data: { type } }, () => process.exit(0))
        else process.exit(0)
      },
      async downloadFile(url, path, onProgress) {
        log.info('开始下载文件', { path, url })
        let size = 0
        const order = { id: randomUUID(), url, headers: {}, path, resume: false, keep: false, replaces: true }
        const outcome = await download(order, {
          dispatcher: await dispatcherFor(url),
          signal: new AbortController().signal,
          onProgress: loaded => onProgress((size = loaded)),
        })
        if (outcome.state === 'done') return size
        log.error('资源下载出错', { url, outcome })
        return 0
      },
    },
    manifest,
  )

let handle: ReturnType<typeof createFlow> | undefined
process.on('message', (message: ProcessMessage) => {
  if (message.type === MESSAGE_TYPES.START) {
    const start = message.data as { manifest: UpdateManifest; netProxy?: NetProxySetting }
    netProxy = start.netProxy
    handle = createFlow(updaterFor(start.manifest), log)
  }
  void handle?.(message)
})
