import type { HostedPageMessage } from '#constant/channels/browser'
import type { TabRequest } from '#constant/tabRequests'
import { attempt } from '#common/attempt'
import { fieldsOf, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { askShell, bridge } from '#common/shell'
import { isError, isTrustedPage, serviceApi } from '#http'
import { buildSsoUrl } from '#http/ssoUrl'
import { openInInternalBrowser } from '#web/shared/browsers'
import { chooseLocalPaths } from '#web/shared/local-files/chooseLocalPaths'
import { chooseNewVersion } from '#web/shared/local-files/chooseNewVersion'

type Message = HostedPageMessage

interface Parts {
  closePage(webContentsId: number): void
  /** A transfer has begun in the main window. */
  showToSee(): void
  showFailure(text: string): void
}

const tellMain = (type: string, body: object) =>
  askShell('emit-main', { event: 'renderers-msg-tranlate-messages', data: { type, body } })

/** The first call at once; of those that follow closely the last one, when they have paused. */
export function firstAndLast<Value>(run: (value: Value) => void, pause: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last: { value: Value } | undefined
  return (value: Value) => {
    if (timer === undefined) run(value)
    else last = { value }
    clearTimeout(timer)
    timer = setTimeout(() => {
      timer = undefined
      if (last) run(last.value)
      last = undefined
    }, pause)
  }
}

const pause = 2000

/** What the service's pages in tabs ask of the client by window messages. */
export function createHostedMessages({ closePage, showToSee, showFailure }: Parts) {
  async function transfer(message: Message, files?: readonly { path: string }[]) {
    await tellMain(textOf(message.type), files ? { ...message, fileList: files } : message)
    showToSee()
  }
  const choose = (kind: 'file' | 'folder') => async (message: Message) => {
    const files = await chooseLocalPaths(kind)
    if (files.length) await transfer(message, files)
  }

  const answers: Record<TabRequest, (message: Message) => unknown> = {
    async openWin({ tenantId, url }) {
      const signed = await buildSsoUrl({ url: textOf(url), tenant_id: tenantId })
      await openInInternalBrowser({ url: signed, partition: tenantId && `persist:${tenantId}` })
    },
    async UPLOAD_NEWVERSION(message) {
      const chosen = await chooseNewVersion(message)
      if (!chosen) return
      const data = { ...chosen, type: 'UPLOAD_NEW_VERSION', contentId: String(message.webContentsId) }
      await askShell('emit-main', { event: 'upload-new-version', data })
      showToSee()
    },
    'tolva_pc_leave_ai/today'({ type, data, webContentsId, pageAddress }) {
      const { chatId, chatType, webviewCode } = fieldsOf(data)
      if (!chatId || !chatType) return
      const request = { type: 'tolva_pc_leave_ai', msgType: 'today' }
      const chat = { chatId, chatType, webviewCode }
      return tellMain(textOf(type), { ...chat, webContentsId, pageAddress, ...request })
    },
    'tolva_pc_leave_ai/close': ({ webContentsId }) => closePage(webContentsId),
    FILE_UPLOADFILE: choose('file'),
    FILE_UPLOADFOLDER: choose('folder'),
    /** The page may name any file. Only those count that the user dropped on it. */
    async DRAG_UPLOAD(message) {
      if (message.droppedPaths.length) {
        await transfer(
          message,
          message.droppedPaths.map(path => ({ path })),
        )
      }
    },
    FILE_DOWNLOAD: message => transfer(message),
    switchToAgent({ type, staffId, vltUserId, tenantId, webContentsId }) {
      if (!staffId) return
      const body = { staffId, vltUserId, tenantId, webContentsId, type }
      return askShell('emit-main', {
        event: 'renderers-msg-tranlate-agent',
        data: { type: textOf(type), body },
      })
    },
  }

  const handlers = new Map<string, (message: Message) => void>(
    Object.entries(answers).map(([type, answer]) => [
      type,
      firstAndLast((message: Message) => void attempt('处理网页消息', () => answer(message)), pause),
    ]),
  )

  /** Any site can post any message, and so can the frames in a page of the service. */
  function onPostMessage(message: Message) {
    const handle = handlers.get(textOf(message.type))
    if (!handle) return
    if (isTrustedPage(message.pageAddress) && isTrustedPage(message.messageOrigin)) return handle(message)
    logger.warn({ message: '网页不可信，未处理其消息', extra: { type: message.type } })
  }

  /** A page of the service hands over a file of the document library. */
  async function downloadFile(given: unknown) {
    const record = fieldsOf(given)
    const fid = textOf(record.fid)
    // Where the page lies is also where the file's information is asked for, with the user's token.
    if (!fid || !isTrustedPage(textOf(record.dataCenterHost))) return
    const reply = await serviceApi.file.getListFileInfo([fid], record)
    if (isError(reply)) return showFailure(reply.msg)
    const [found] = recordsOf(reply[fid])
    const main = bridge()?.browserInfo.mainWebContentsId
    if (main) bridge()?.sendTo(main, 'browser.downloadFile', [{ ...found, ...record }])
    showToSee()
  }

  return { onPostMessage, downloadFile }
}
