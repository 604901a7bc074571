import { ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { openConversation } from '#common/openConversation'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'
import { stopScreenCast } from '../../castByCommand'
import { uploadLogs } from '../../uploadLogs'
import type { AppOperations } from '../appCommands'
import { openings } from './openings'

const conversations: Record<string, string> = { 1: 'todo_digest', 2: 'notify_app', 3: 'notify_alarm' }
const everyConversation = '4'

/** Tabs by number, or the text of one. */
function switchTab({ tab }: Fields) {
  if (textOf(tab) === everyConversation) return void $eventbus.$emit('switchBtmTab', '3', undefined, true)
  const id = conversations[textOf(tab)]
  const entry = id && KWIMCache.getDigestManager().get(id)
  if (!entry) return undefined
  $eventbus.$emit('goToMessage', { id: entry.id, type: entry.type })
  return { message: '成功' }
}

const isNotThere = () => void Toast({ message: lang('暂不支持该功能') })

function showOwnCard() {
  const id = KWIMCache.chat.getUserID()
  pageActions.showNameCard({ id, send: false, callback: openConversation }).catch(() => {})
}

const openSettings = () => void $eventbus.$emit('openSettingDialog', { isAutoAnchor: true, index: 0 })

const pages: Record<string, () => unknown> = {
  '/todo': () => switchTab({ tab: 1 }),
  '/work_notification': () => switchTab({ tab: 2 }),
  '/contacts/member': () => $eventbus.$emit('switchLeftNav', 'CONTACTS'),
  '/settings/message_remaid': openSettings,
  '/settings/language': openSettings,
  '/settings/shortcut': () => $eventbus.$emit('switchLeftNav', 'APPLICATION'),
  '/info/update': () => $eventbus.$emit('showUserCard'),
  '/info/business_card': showOwnCard,
}

const commands: Record<string, (data: Fields) => unknown> = {
  open_page: ({ path }) => (Object.hasOwn(pages, textOf(path)) ? pages[textOf(path)]!() : isNotThere()),
  upload_log: uploadLogs,
  open_app: openings.openApp,
  stop_app: ({ service_code }) => service_code === ServiceCode.CAST && stopScreenCast(),
}

const countOf = (id: string, field: 'todoCount' | 'unreadNum') =>
  Number(fieldsOf(KWIMCache.getDigestManager().get(id))[field] ?? 0)

/** What the assistant does in the rest of the client. */
export const clientOperations: AppOperations = {
  getUnreadNum: () => ({ unreadNum: KWIMCache.getDigestManager().getUnreadListNum() }),
  getMsgCenterInfo: () => ({
    todo: { todoCount: countOf('todo_digest', 'todoCount') },
    notify: { notifyUnreadNum: countOf('notify_app', 'unreadNum') },
    alert: { alertUnreadNum: countOf('notify_alarm', 'unreadNum') },
  }),
  accessChat({ businessId, businessType }) {
    const [id, type] = [textOf(businessId), textOf(businessType)]
    if (!id || !type) return
    logger.info({ message: 'copilot进入会话' })
    $eventbus.$emit('goToMessage', { id, type })
  },
  switchTab,
  secretaryAppCommandBridge({ command, command_data }) {
    const run = Object.hasOwn(commands, textOf(command)) ? commands[textOf(command)]! : isNotThere
    // it takes as long as it takes; the app does not wait
    void run(fieldsOf(command_data))
  },
}
