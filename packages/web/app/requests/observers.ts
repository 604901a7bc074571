import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { askShell, hearShell } from '#common/shell'
import { saveUserSettings } from '#common/storedSettings'
import { attempt } from '#common/attempt'
import { untilDone } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { admitted, useSessionStore } from '#web/base/store/session'
import { onBrowserRequest, switchToAgent, uploadNewVersion } from '#web/browser/browserWindow'
import { onZhumuCallback } from '#web/meetings/meetingHosts'
import { getGroupInfoByImGroupId } from './groupInfo'
import { getGroupInfoList } from './groupInfoSync'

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

const guarded =
  <Values extends unknown[]>(name: string, run: (...values: Values) => unknown) =>
  (...values: Values) =>
    void attempt(`处理请求 ${name} `, () => run(...values))

/** A request that fails is logged, and concerns no other. */
const allGuarded = <Handlers extends object>(handlers: Handlers) =>
  Object.fromEntries(
    Object.entries(handlers).map(([name, run]) => [name, guarded(name, run as () => unknown)]),
  ) as Handlers

const groupLists = newestRequest(() => vuexBridge.getLogonUser()?.member_id)

function followPage() {
  return $eventbus.hear(
    allGuarded<Parameters<typeof $eventbus.hear>[0]>({
      async getGroupInfoByImGroupId(ids) {
        await admitted()
        await getGroupInfoByImGroupId(ids)
      },
      getGroupInfoList() {
        const isWanted = groupLists.begin()
        untilDone(getGroupInfoList, { event: '同步群组信息', isWanted, clock: KWIMCache.clock })
      },
      strongDialogCustom({ data }) {
        if (data?.type !== 'MESSAGE_URGENT_DETAIL') return
        const { oppositeId, chatType, sessionVersion, id: messageId } = data
        const opt = { sessionVersion, messageId }
        $eventbus.$emit('goToMessage', { id: oppositeId, type: chatType, stick: true, opt })
      },
      changeLanguages: () => askShell('tencent-unIniteSDK', { reason: 'delayRelease' }),
    }),
  )
}

// not for the start
const cliCommands = () => import('./cliCommands')
const previewWindow = () => import('#web/preview-image/previewWindow')

/** What the shell and other windows ask. */
function followShell(router: Router) {
  return hearShell(
    allGuarded<Parameters<typeof hearShell>[0]>({
      'renders-msg-tranlate': onCastWindow,
      'zhumu-callback': onZhumuCallback,
      'tencent-callback': pageActions.tencentMeetingCallback,
      'display-changed': onDisplayChanged,
      'renders-msg-tranlate-download': async data => (await previewWindow()).downloadImage(data),
      'renderers-msg-tranlate-agent': switchToAgent,
      'renderers-msg-tranlate-messages': onBrowserRequest,
      'upload-new-version': uploadNewVersion(router),
      'cli-command': async data => (await cliCommands()).dispatchCliCommand(data),
      shortCutCaptureFinished: async data => (await cliCommands()).resolveCliCaptureScreenResult(data),
      'dataSync.imageData': async data => (await previewWindow()).onImageData(data),
      'dataSync.TransferToLibrary': async data => (await previewWindow()).saveImageToLibrary(data),
      'dataSync.CollectImage': async data => (await previewWindow()).collectImage(data),
      'dataSync.todolistData': pageActions.todoWidgeHandle,
    }),
  )
}

/**
 * Listens to what other windows, the shell and other features ask of the main view. What it returns ends that.
 * The session itself listens for "onValidTokenRequest", "onSpaceChanged" and "checkUserHasCommonTenant", the dialogs
 * about categories for theirs.
 */
export function startObservers(router: Router): () => void {
  const ends = [followPage(), followShell(router)]
  return () => ends.forEach(end => end())
}
