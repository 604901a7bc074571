import { applicationActions } from '#common/actions/application'
import { assistantsActions } from '#common/actions/assistants'
import { chatActions } from '#common/actions/chat'
import { contactsActions, newGroupActions } from '#common/actions/contacts'
import { filesActions } from '#common/actions/files'
import { forwardingActions } from '#common/actions/forwarding'
import { callActions, frameActions, meetingCallActions } from '#common/actions/frame'
import { loginActions } from '#common/actions/login'
import { meetingsActions } from '#common/actions/meetings'
import { messageActions } from '#common/actions/message'
import { notificationActions } from '#common/actions/notification'
import { robotsActions } from '#common/actions/robots'
import { newScheduleActions, scheduleConflictActions } from '#common/actions/schedule'
import { screenCastActions } from '#common/actions/screenCast'
import { searchActions } from '#common/actions/search'
import { tasksActions } from '#common/actions/tasks'
import { todoCentreActions } from '#common/actions/todoCentre'
import { upgradeActions } from '#common/actions/upgrade'
import { webAppsActions } from '#common/actions/webApps'
import { workStatusActions } from '#common/actions/workStatus'
import { appConfig } from '#common/appConfig'
import { betweenKeys } from '#common/betweenKeys'
import { systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { logger, socketLogger } from '#common/logger'
import { nextFrame } from '#common/nextFrame'
import { ownRecords } from '#common/sealedRecords'
import { askShell, bridge } from '#common/shell'
import { startWorker } from '#common/startWorker'
import { storage } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { init, plainHttp, serviceApi } from '#http'
import { KWIMCache, connectCache, knownRecords, spellUtil } from '#im/cache'
import { KWIMChat, connectChat, httpIM, relayedSocketOpener } from '#im/client'
import { DBManager, connectDatabase } from '#im/database'
import { Toast, connectAvatars, recordChanged, recordPictures } from '#web/base'
import { getLocationByFid } from '#web/shared/local-files/getLocationByFid'
import type { Router } from 'vue-router'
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
    kept: ownRecords,
    page: { changed: recordChanged, changedList: recordChanged },
    pictures: recordPictures,
  })
  connectAvatars(cache)
}

/** What each feature does for the others. Its module is loaded with the first call. */
function connectActions(router: Router) {
  const offer = offerWith(router)
  offer(applicationActions, () => import('#web/application/actions'))
  offer(assistantsActions, () => import('#web/assistants/actions'))
  offer(chatActions, () => import('#web/chat/panels/files/rights/openPermissionDialog'))
  offer(contactsActions, () => import('#web/contacts/actions'))
  offer(newGroupActions, () => import('#web/contacts/newGroup/actions'))
  offer(filesActions, () => import('#web/files/actions'))
  offer(forwardingActions, () => import('#web/files/actions'))
  offer(callActions, () => import('./requests/callParams'))
  offer(frameActions, () => import('./frame/actions'))
  offer(meetingCallActions, () => import('./requests/cliCommands'))
  offer(loginActions, () => import('#web/login/actions'))
  offer(meetingsActions, () => import('#web/meetings/actions'))
  offer(messageActions, () => import('#web/message/record/openChatRecord'))
  offer(notificationActions, () => import('#web/notification/actions'))
  offer(robotsActions, () => import('#web/robots/actions'))
  offer(newScheduleActions, () => import('#web/conversations/quick-launch/quickActions'))
  offer(scheduleConflictActions, () => import('#web/shared/notifications/openScheduleConflictDialog'))
  offer(screenCastActions, () => import('#web/shared/castByCommand'))
  offer(searchActions, () => import('#web/search/actions'))
  offer(tasksActions, () => import('#web/tasks/messageToTask'))
  offer(todoCentreActions, () => import('#web/todo-centre/todo/todoWidgeHandle'))
  offer(upgradeActions, () => import('./update/actions'))
  offer(webAppsActions, () => import('#web/web-apps/actions'))
  offer(workStatusActions, () => import('#web/work-status/actions'))
}

/** What the service's requests take from the features that keep its answers. */
function connectIncreases() {
  const { notifyCenterCache, todoCenterCache } = serviceApi
  notifyCenterCache.notifyIncrease.ownedBy(
    async () => (await import('#web/todo-centre/notify/notifyIncrease')).notifyIncrease,
  )
  const pulls = () => import('#web/todo-centre/todo/todoIncrease')
  todoCenterCache.getTodoIncrease.ownedBy(async () => (await pulls()).getTodoIncrease)
  todoCenterCache.categoryInitiate.ownedBy(async () => (await pulls()).categoryInitiate)
}

/** Puts the page's real parts together, before anything is drawn. */
export function compose(router: Router) {
  for (const connect of [
    connectServices,
    connectMemberDatabase,
    connectMessages,
    connectConversations,
    connectActions,
    connectIncreases,
  ]) {
    try {
      connect(router)
    } catch (error) {
      // the user can at least get to the login page
      logger.error({ message: '页面模块启动失败', extra: { module: connect.name, error } })
    }
  }
}
