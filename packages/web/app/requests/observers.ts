import { type Router } from 'vue-router'
import { type ShellEvent, type ShellEvents } from '#constant/events'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { type PageEvents } from '#common/pageEvents'
import { askShell } from '#common/shell'
import { saveUserSettings } from '#common/userSettings'
import { attempt } from '#common/attempt'
import { admitted, useSessionStore } from '#web/base/store/session'
import { onBrowserRequest, switchToAgent, uploadNewVersion } from '#web/browser/browserWindow'
import { dispatchCliCommand, resolveCliCaptureScreenResult } from './cliCommands'
import { getGroupInfoByImGroupId } from './groupInfo'
import { getGroupInfoList } from './groupInfoSync'
import { onZhumuCallback } from '#web/meetings/meetingHosts'
import {
  collectImage,
  downloadImage,
  onImageData,
  saveImageToLibrary,
} from '#web/preview-image/previewWindow'

/** The window that casts the screen tells whether it does, and what the user set there. */
function onCastWindow(event: unknown) {
  const { type, body } = fieldsOf(event)
  const { newMsgIgnoreInCasting, casting } = fieldsOf(body)
  if (type === 'newMsgIgnoreInCasting') {
    saveUserSettings({ newMsgIgnoreInCasting: Boolean(newMsgIgnoreInCasting) })
  }
  if (type === 'casting') useSessionStore().casting = Boolean(casting)
}

async function onDisplayChanged() {
  logger.info({ message: '屏幕发生变化,更新截图窗口' })
  await askShell('update-screen-cache')
}

type PageHandlers = { [Name in keyof PageEvents]?: (...values: PageEvents[Name]) => unknown }

const pageHandlers = {
  async getGroupInfoByImGroupId(ids) {
    await admitted()
    await getGroupInfoByImGroupId(ids)
  },
  getGroupInfoList,
  strongDialogCustom({ data }) {
    if (data?.type !== 'MESSAGE_URGENT_DETAIL') return
    const { oppositeId, chatType, sessionVersion, id: messageId } = data
    const opt = { sessionVersion, messageId }
    $eventbus.$emit('goToMessage', { id: oppositeId, type: chatType, stick: true, opt })
  },
  changeLanguages: () => askShell('tencent-unIniteSDK', { reason: 'delayRelease' }),
} satisfies PageHandlers

type ShellHandlers = { [Name in ShellEvent]?: (data: ShellEvents[Name]) => unknown }

const shellHandlers = (router: Router) =>
  ({
    'renders-msg-tranlate': onCastWindow,
    'zhumu-callback': onZhumuCallback,
    'tencent-callback': pageActions.tencentMeetingCallback,
    'display-changed': onDisplayChanged,
    'renders-msg-tranlate-download': downloadImage,
    'renderers-msg-tranlate-agent': switchToAgent,
    'renderers-msg-tranlate-messages': onBrowserRequest,
    'upload-new-version': uploadNewVersion(router),
  }) satisfies ShellHandlers

const guarded =
  <Values extends unknown[]>(name: string, run: (...values: Values) => unknown) =>
  (...values: Values) =>
    void attempt(`处理请求 ${name} `, () => run(...values))

function followPage() {
  const handlers = Object.entries(pageHandlers).map(
    ([name, run]) => [name as keyof PageEvents, guarded(name, run as () => unknown)] as const,
  )
  for (const [name, run] of handlers) $eventbus.$on(name, run)
  return () => handlers.forEach(([name, run]) => $eventbus.$off(name, run))
}

function followShell(router: Router) {
  const { renderer, korvane } = globalThis
  if (!renderer) return () => {}
  const handlers = Object.entries(shellHandlers(router)).map(([name, run]) => {
    const handle = guarded(name, run as (data: unknown) => unknown)
    return [name as ShellEvent, (_event: string, data: unknown) => handle(data)] as const
  })
  for (const [name, run] of handlers) renderer.subscribeEvent(name, run)
  renderer.subscribeEvent('cli-command', dispatchCliCommand)
  korvane.messaging.on('shortCutCaptureFinished', resolveCliCaptureScreenResult)
  return () => {
    for (const [name, run] of handlers) renderer.unSubscribeEvent(name, run)
    renderer.unSubscribeEvent('cli-command', dispatchCliCommand)
    korvane.messaging.removeListener('shortCutCaptureFinished', resolveCliCaptureScreenResult)
  }
}

/** These stay for the life of the page, which ends with the session. */
function followWindows() {
  const dataSync = globalThis.korvane?.dataSync
  dataSync?.receive('dataSync.imageData', guarded('imageData', onImageData))
  dataSync?.receive('dataSync.TransferToLibrary', guarded('TransferToLibrary', saveImageToLibrary))
  dataSync?.receive('dataSync.CollectImage', guarded('CollectImage', collectImage))
  dataSync?.receive('dataSync.todolistData', guarded('todolistData', pageActions.todoWidgeHandle))
}

/**
 * Listens to what other windows, the shell and other features ask of the main view. What it returns ends that.
 * The session itself listens for "onValidTokenRequest", "onSpaceChanged" and "checkUserHasCommonTenant", the dialogs
 * about categories for theirs.
 */
export function startObservers(router: Router): () => void {
  const ends = [followPage(), followShell(router)]
  followWindows()
  return () => ends.forEach(end => end())
}
