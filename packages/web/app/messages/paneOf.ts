import { type Component, defineAsyncComponent } from 'vue'
import { isTenantAssistant, staffIdOf } from '#common/ids'
import { KWIMCache } from '#im/cache'
import { FsGuide, useUserStore } from '#web/base'
import CopilotPlace from '#web/chat/assistant/CopilotPlace.vue'
import type { ConversationPlace } from '#web/shared/place'
import { chatPane } from './chatPane'

/** The assistant's own web app. */
const FsSecretary = defineAsyncComponent(() => import('#web/shared/light-app/LightApp.vue'))
const FsNotifyBar = defineAsyncComponent(() => import('#web/todo-centre/notify/FsNotifyBar.vue'))
const FsTodoBar = defineAsyncComponent(() => import('#web/todo-centre/todo/FsTodoBar.vue'))

/** The first unread message: what the user is shown, unless a link names another one. */
function firstVersion({ id, query }: ConversationPlace): number {
  const { messageId, sessionVersion } = query
  if (messageId && sessionVersion) return Number(sessionVersion)
  const entry = KWIMCache.getDigestManager().getConversation(id)
  return entry?.unreadNum ? entry.lastRead() : 0
}

/** What the application of an AI secretary starts with. */
export function secretaryParams(place: ConversationPlace) {
  const { id, query } = place
  const { messageId, sessionVersion, appMeta, msg } = query
  const minUnreadSessionVersion = firstVersion(place)
  return {
    scene: 'secretary',
    staffId: staffIdOf(id),
    sysid: id,
    msg,
    ...appMeta,
    ...(messageId && sessionVersion && { messageId }),
    ...(minUnreadSessionVersion && { minUnreadSessionVersion }),
  }
}

/** One record for each opening: the app is told of its message once. */
const started = new WeakMap<ConversationPlace, ReturnType<typeof secretaryParams>>()
function startOf(place: ConversationPlace) {
  const params = started.get(place) ?? secretaryParams(place)
  started.set(place, params)
  return params
}

interface Pane {
  view: Component
  key?: string
  props?: Record<string, unknown>
}

/** What stands beside the list for a conversation. */
export function paneOf(place: ConversationPlace): Pane {
  const { id, type, query } = place
  if (type === 'pubaccount' && isTenantAssistant(id)) {
    const { tenant_id: tenantId } = useUserStore().userInfo
    const props = {
      id,
      tenantId,
      sourceId: 'secretary',
      openType: 'chat',
      param: startOf(place),
      question: query.question,
    }
    return { view: FsSecretary, key: id, props }
  }
  if (id === 'notify_app' || id === 'notify_alarm')
    return { view: FsNotifyBar, key: id, props: { account: id } }
  if (type === 'todo') return { view: FsTodoBar }
  if (type === 'digitalAiAssistantDigest') return { view: CopilotPlace, key: id, props: { id } }
  return { view: chatPane.value ?? FsGuide }
}
