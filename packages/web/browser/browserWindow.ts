import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isTrustedPage } from '#http'
import { pageQuery } from '#web/base'
import { attempt } from '#common/attempt'
import { winShow } from '#common/mainWindow'

/** What pages in the built-in browser ask of the main window. */

/** Files and messages go to the service's own pages alone; the bridge of the page names its address. */
const forOwnPages = (run: (body: Fields) => unknown) => (body: Fields) => {
  if (isTrustedPage(textOf(body.pageAddress))) return run(body)
  logger.warn({ message: '网页不可信，未处理请求', extra: { type: body.type } })
}

const pageRequests: Record<string, (body: Fields) => unknown> = {
  'tolva_pc_leave_ai/today': forOwnPages(body =>
    pageActions.sendChatMessagesToWebview({ ...body, currentUserId: vuexBridge.getLogonUser()?.member_id }),
  ),
  FILE_UPLOADFILE: forOwnPages(pageActions.uploadDroppedFilesToLibrary),
  FILE_UPLOADFOLDER: forOwnPages(pageActions.uploadDroppedFilesToLibrary),
  DRAG_UPLOAD: forOwnPages(pageActions.uploadDroppedFilesToLibrary),
  FILE_DOWNLOAD: forOwnPages(pageActions.startLibraryDownload),
  async OPEN_TRANSFER_TASK() {
    await askShell('win-focus')
    $eventbus.$emit('showTransferFileList', { callFromBrowser: true })
  },
}

export async function onBrowserRequest(data: unknown) {
  const { type, body } = fieldsOf(data)
  const name = textOf(type)
  const run = Object.hasOwn(pageRequests, name) ? pageRequests[name] : undefined
  await attempt('处理浏览器请求', () => run?.(fieldsOf(body)))
  reportUsage({ dtxt: `internal_browser_${name}` })
}

/** Opens the chat with an agent, if the page is about the user of this window. */
export async function switchToAgent(data: unknown) {
  const { type, staffId, vltUserId, tenantId } = fieldsOf(fieldsOf(data).body)
  const { tenant_id, vlt_user_id } = vuexBridge.getLogonUser() ?? {}
  const isMine = tenantId === tenant_id && vltUserId === vlt_user_id
  if (type !== 'switchToAgent' || !isMine || !staffId) return
  await winShow()
  $eventbus.$emit('switchList', 'all')
  $eventbus.$emit('goToMessage', { id: textOf(staffId), type: 'pubaccount', stick: true })
}

/** The user chose a file as the new version of one in the document library. */
export const uploadNewVersion = (router: Router) => async (data: unknown) =>
  void (await router.replace({
    path: '/main/library',
    query: pageQuery({ ...fieldsOf(data), timestamp: Date.now() }),
  }))
