import { appConfig } from '#common/appConfig'
import { betweenKeys } from '#common/betweenKeys'
import { systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { logger, socketLogger } from '#common/logger'
import { nextFrame } from '#common/nextFrame'
import { tellUserBy } from '#common/notBuilt'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { startWorker } from '#common/startWorker'
import { storage } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { init, plainHttp } from '#http'
import { KWIMCache, connectCache, knownRecords, spellUtil } from '#im/cache'
import { KWIMChat, connectChat, httpIM, relayedSocketOpener } from '#im/client'
import { DBManager, connectDatabase } from '#im/database'
import { Toast, cleanCacheConfirm, connectAvatars, recordChanged, recordPictures } from '#web/base'
import { getLocationByFid } from '#web/files/transfer/getLocationByFid'
import { type Router } from 'vue-router'
// oxlint-disable-next-line import/default -- the build makes it the module's address
import socketWorker from './socketWorker?worker&url'

/** The question whether the session has ended may itself be answered so, and needs no second one. */
const onTokenExpired = ({ url }: { url: string }) =>
  void (url.includes('/getEcAccessToken') || $eventbus.$emit('onValidTokenRequest'))

function connectServices() {
  tellUserBy(Toast)
  init({ onTokenExpired, toast: Toast, known: knownRecords })
}

const connectMemberDatabase = () =>
  connectDatabase({
    invoke: askShell,
    clock: systemClock,
    getUserID: () => vuexBridge.getLogonUser()?.member_id ?? '',
    getLogonUser: vuexBridge.getLogonUser,
    getNode: memberId => KWIMChat.getJIDUtil().getNode(memberId),
    getFileUrl: path => KWIMChat.getFileUrl(path),
    http: plainHttp,
    updateCachedGroup: change => void KWIMCache.getGroupManager().updateCache(change),
    spelling: spellUtil,
  })

function connectMessages() {
  connectChat({
    openSocket: relayedSocketOpener({
      startWorker: () => startWorker(socketWorker),
      clock: systemClock,
      giveWay: () => scheduler.postTask(() => {}),
    }),
    httpIM,
    plainHttp,
    clock: systemClock,
    logger,
    socketLogger,
    insertMessage: (...stored) => DBManager.message.insertMessage(...stored),
    insertOrUpdateMsg: (...stored) => DBManager.message.insertOrUpdateMsg(...stored),
    getAccessToken: () => vuexBridge.getLogonUser()?.token,
    imDomain: deploymentSettings.imDomain,
    secure: location.protocol === 'https:',
    events: window,
  }).initSDK(appConfig.initSDK)
  globalThis.korvane?.namespace('httpIM', httpIM)
  globalThis.korvane?.namespace('getLocationByFid', getLocationByFid)
}

function connectConversations() {
  const cache = connectCache({
    chat: KWIMChat,
    database: DBManager,
    clock: systemClock,
    idle: whenIdle,
    lull: betweenKeys({ keys: window, clock: systemClock, nextFrame }),
    storage,
    page: { changed: recordChanged, changedList: recordChanged },
    pictures: recordPictures,
  })
  connectAvatars(cache)
}

/** What one feature offers to the others. */
function connectActions(router: Router) {
  pageActions.openLink.ownedBy(async () => (await import('#web/web-apps/openLink')).openLink)
  pageActions.showErrorBox.ownedBy(async () => options => void cleanCacheConfirm(options))
  pageActions.openSafeGuardDialog.ownedBy(
    async () => (await import('#web/login/safeGuard/openSafeGuardDialog')).openSafeGuardDialog,
  )
  pageActions.openNavMenu.ownedBy(async () => (await import('./frame/openNavMenu')).openNavMenu(router))
  pageActions.switchSpace.ownedBy(async () => {
    const { openMultiVerifyDialog } = await import('#web/login/verify/openMultiVerifyDialog')
    const { switchSpace } = await import('./tenant/switchSpace')
    return space => switchSpace(space, openMultiVerifyDialog)
  })
  pageActions.dispatchCallParams.ownedBy(async () =>
    (await import('./requests/callParams')).dispatchCallParams(router),
  )
  pageActions.refreshWorkStatus.ownedBy(
    async () => (await import('./workStatus/refreshWorkStatus')).refreshWorkStatus,
  )
  const secretaries = () => import('./lists/secretaries')
  pageActions.refreshSecretaryList.ownedBy(async () => (await secretaries()).refreshSecretaryList)
  pageActions.refreshRobotList.ownedBy(async () => (await secretaries()).refreshRobotList)
  const chatFiles = () => import('#web/files/chat/index')
  pageActions.sendImageMessage.ownedBy(async () => (await chatFiles()).sendImageMessage)
  pageActions.sendImageTextMessage.ownedBy(async () => (await chatFiles()).sendImageTextMessage)
  pageActions.sendImageToTargets.ownedBy(async () => (await chatFiles()).sendImageToTargets)
  pageActions.uploadIMFile.ownedBy(async () => (await chatFiles()).uploadIMFile)
  pageActions.retryFileUpload.ownedBy(async () => (await chatFiles()).retryFileUpload)
  pageActions.retryImageUpload.ownedBy(async () => (await chatFiles()).retryImageUpload)
  pageActions.retryImageTextMessage.ownedBy(async () => (await chatFiles()).retryImageTextMessage)
  pageActions.downloadIMFile.ownedBy(async () => (await chatFiles()).downloadIMFile)
  pageActions.chooseDownloadDirectory.ownedBy(async () => (await chatFiles()).chooseDownloadDirectory)
  pageActions.checkLargeFileAccess.ownedBy(async () => (await chatFiles()).checkLargeFileAccess)
  pageActions.validateFilesForAction.ownedBy(
    async () => (await import('#web/files/rights/validateFilesForAction')).validateFilesForAction,
  )
  const cliCommands = async () => (await import('./requests/cliCommands')).cliCommands
  pageActions.resolveCliMeetingFromJoin.ownedBy(async () => (await cliCommands()).resolveCliMeetingFromJoin)
  pageActions.resolveCliMeetingFromLeave.ownedBy(async () => (await cliCommands()).resolveCliMeetingFromLeave)
  const trayFlash = () => import('./events/trayFlash')
  pageActions.snapshotUnreadForFlash.ownedBy(async () => (await trayFlash()).snapshotUnreadForFlash)
  pageActions.clearTrayFlash.ownedBy(async () => (await trayFlash()).clearTrayFlash)
}

/** Puts the page's real parts together, before anything is drawn. */
export function compose(router: Router) {
  for (const connect of [
    connectServices,
    connectMemberDatabase,
    connectMessages,
    connectConversations,
    connectActions,
  ]) {
    try {
      connect(router)
    } catch (error) {
      // the user can at least get to the login page
      logger.error({ message: '页面模块启动失败', extra: { module: connect.name, error } })
    }
  }
}
