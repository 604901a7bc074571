import { appConfig } from '#common/appConfig'
import { betweenKeys } from '#common/betweenKeys'
import { systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { keptRecords } from '#common/keptRecords'
import { logger, socketLogger } from '#common/logger'
import { nextFrame } from '#common/nextFrame'
import { askShell, bridge } from '#common/shell'
import { startWorker } from '#common/startWorker'
import { storage } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { init, plainHttp, serviceApi } from '#http'
import { KWIMCache, connectCache, knownRecords, spellUtil } from '#im/cache'
import { KWIMChat, connectChat, httpIM, relayedSocketOpener } from '#im/client'
import { DBManager, connectDatabase } from '#im/database'
import { Toast, cleanCacheConfirm, connectAvatars, recordChanged, recordPictures } from '#web/base'
import { getLocationByFid } from '#web/shared/local-files/getLocationByFid'
import { type Router } from 'vue-router'
import { offerWith } from './offer'
import { admission } from './session/comeBack'
// oxlint-disable-next-line import/default -- the build makes it the module's address
import socketWorker from './socketWorker?worker&url'

/** The question whether the session has ended may itself be answered so, and needs no second one. */
const onTokenExpired = ({ url }: { url: string }) =>
  void (url.includes('/getEcAccessToken') || $eventbus.$emit('onValidTokenRequest'))

const connectServices = () => init({ onTokenExpired, toast: Toast, known: knownRecords, admission })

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
    // The settings may come later than the page.
    get imDomain() {
      return deploymentSettings.imDomain
    },
    secure: location.protocol === 'https:',
    events: window,
  }).initSDK(appConfig.initSDK)
  bridge()?.namespace('httpIM', httpIM)
  bridge()?.namespace('getLocationByFid', getLocationByFid)
}

function connectConversations() {
  const cache = connectCache({
    chat: KWIMChat,
    database: DBManager,
    clock: systemClock,
    idle: whenIdle,
    lull: betweenKeys({ keys: window, clock: systemClock, nextFrame }),
    storage,
    kept: keptRecords,
    page: { changed: recordChanged, changedList: recordChanged },
    pictures: recordPictures,
  })
  connectAvatars(cache)
}

/** What each feature does for the others. Its module is loaded with the first call. */
function connectActions(router: Router) {
  const offer = offerWith(router)
  offer(async () => ({ showErrorBox: cleanCacheConfirm }), 'showErrorBox')
  offer(() => import('./frame/openNavMenu'), 'openNavMenu')
  offer(() => import('./tenant/actions'), 'switchSpace')
  offer(() => import('./update/actions'), 'checkUpgradeVersion')
  offer(() => import('./requests/callParams'), 'dispatchCallParams')
  offer(() => import('./requests/cliCommands'), 'resolveCliMeetingFromJoin', 'resolveCliMeetingFromLeave')
  offer(
    () => import('#web/notification/actions'),
    'snapshotUnreadForFlash',
    'clearTrayFlash',
    'showStrongDialogs',
    'closeStrongDialogs',
    'closeSpecifiedType',
    'urgentMsgHandle',
    'getSchedulePopSetting',
  )
  offer(() => import('#web/assistants/actions'), 'refreshSecretaryList', 'refreshRobotList')
  offer(() => import('#web/messager/robots/manager/openGroupRobotManager'), 'openGroupRobotManager')
  offer(() => import('#web/work-status/actions'), 'refreshWorkStatus')
  offer(() => import('#web/shared/notifications/openScheduleConflictDialog'), 'openScheduleConflictDialog')
  offer(() => import('#web/application/actions'), 'openApplicationEditor')
  offer(() => import('#web/login/actions'), 'openSafeGuardDialog')
  offer(() => import('#web/contacts/actions'), 'showNameCard', 'openFriendAskDialog', 'openAddFriends')
  offer(() => import('#web/messager/actions'), 'openCreateSchedule')
  offer(() => import('#web/contacts/newGroup/actions'), 'openLaunchGroupChatDialog', 'buildOuterUserTabs')
  offer(
    () => import('#web/web-apps/actions'),
    'openLink',
    'launchApp',
    'openGroupAppPage',
    'openRobotMarket',
    'handleHostedPageRequest',
    'handleWebWindowOpen',
    'onWebDownloadStatus',
    'selectMembersForWeb',
    'openScheduleEditor',
    'openSchedulePage',
    'checkScheduleConflict',
  )
  offer(
    () => import('#web/search/actions'),
    'fetchJiraSearchRules',
    'getJiraAccessToken',
    'messagesToJiraTask',
  )
  offer(
    () => import('#web/meetings/actions'),
    'startVideoMeeting',
    'openMeetingChooser',
    'hasMeetingAuth',
    'preInitTencentSdk',
    'inviteMember',
    'handleMeetingDesktopMessage',
    'sendZhumuCard',
    'tencentMeetingCallback',
    'startBjCast',
  )
  offer(() => import('#web/shared/castByCommand'), 'castByCommand', 'stopScreenCast')
  offer(() => import('#web/shared/web-dialog/openWebDialog'), 'openWebDialog')
  offer(() => import('#web/shared/sendChatMessagesToWebview'), 'sendChatMessagesToWebview')
  offer(() => import('#web/messager/panels/files/rights/openPermissionDialog'), 'openPermissionDialog')
  offer(
    () => import('#web/messager/actions'),
    'messageToTask',
    'openChatRecord',
    'openRobotDetail',
    'todoWidgeHandle',
  )
  serviceApi.notifyCenterCache.notifyIncrease.ownedBy(
    async () => (await import('#web/messager/notify/notifyIncrease')).notifyIncrease,
  )
  const pulls = () => import('#web/messager/todo/todoIncrease')
  serviceApi.todoCenterCache.getTodoIncrease.ownedBy(async () => (await pulls()).getTodoIncrease)
  serviceApi.todoCenterCache.categoryInitiate.ownedBy(async () => (await pulls()).categoryInitiate)
  offer(
    () => import('#web/files/actions'),
    'sendImageMessage',
    'sendImageTextMessage',
    'sendImageToTargets',
    'uploadIMFile',
    'retryImageUpload',
    'retryImageTextMessage',
    'retryFileUpload',
    'downloadIMFile',
    'fetchFile',
    'chooseDownloadDirectory',
    'checkLargeFileAccess',
    'validateFilesForAction',
    'startLibraryUpload',
    'startLibraryDownload',
    'uploadDroppedFilesToLibrary',
    'previewFile',
    'openOnlineEdit',
    'saveToLibrary',
    'pickLibraryFolder',
    'openLibraryShareLink',
    'pickForwardTargets',
    'forwardFile',
    'mergeForwardWithFiles',
    'sendForwardNote',
  )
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
