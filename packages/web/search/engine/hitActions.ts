import type { Router } from 'vue-router'
import { getJiraDomain } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { isTenantAssistant, assistantIdOf } from '#common/ids'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE } from '#im/client'
import { Toast, pageQuery } from '#web/base'
import { mayOpenGroup } from '#web/shared/groupMembership'
import { isChatRestricted } from '#web/shared/forwarding/executiveMode'
import { openTodo } from '#web/shared/openTodo'
import type { CategoryHits, CategoryKey, SearchCategory, SearchHost, Trigger } from '../types'
import { openNotice } from './openNotice'

const { CHAT, GROUP_CHAT, PUB_ACCOUNT } = CHAT_TYPE

const close = () => void $eventbus.$emit('closeSearchList', true)

/** Whoever opens something elsewhere has been told of a failure. */
const start = (opening: Promise<unknown>) => void opening.catch(() => {})

/** Of several hits that were clicked, the last one opens. */
const opening = newestRequest()

/** Opens a conversation, at the message if there is one. */
export async function goToMessage(
  id: unknown,
  type: string,
  message?: { id: string; sessionVersion: number },
): Promise<void> {
  const isWanted = opening.begin()
  const target = textOf(id)
  if (!target || !type) return void Toast(lang('暂无相关内容'))
  const isUnknown = type === GROUP_CHAT && !KWIMCache.getDigestManager().get(target)
  if (isUnknown && !((await mayOpenGroup(target)) && isWanted())) return
  close()
  $eventbus.$emit('switchList', target, type)
  const opt = message && { sessionVersion: message.sessionVersion, messageId: message.id }
  $eventbus.$emit('goToMessage', { id: target, type, stick: true, ...(opt && { opt }) })
}

const typeOf = (id: string) => (isTenantAssistant(id) ? PUB_ACCOUNT : CHAT)

/** Whether the user may write to a contact. Where there is a conversation already, it opens. */
function canWriteTo({ memberId, vltUserId = '' }: CategoryHits['contacts']) {
  const id = textOf(memberId)
  return Boolean(id && KWIMCache.getDigestManager().get(id)) || !isChatRestricted(id || vltUserId)
}

interface Surroundings {
  host: SearchHost
  router: Router
  openMessage(hit: CategoryHits['message'], trigger: Trigger): void | Promise<void>
}

type Open = { [Key in CategoryKey]: (hit: CategoryHits[Key], trigger: Trigger) => unknown }

/** What a click on a hit of each category does, and Enter. */
export function hitActions({ host, router, openMessage }: Surroundings) {
  /** Not remembered among the recent searches: these are places, not finds. */
  const places: Pick<Open, 'assistant' | 'robot' | 'schedule' | 'JIRA' | 'dept'> = {
    assistant: ({ staffId }) => goToMessage(assistantIdOf(textOf(staffId)), PUB_ACCOUNT),

    robot({ robotUserId }) {
      close()
      if (robotUserId) goToMessage(robotUserId, PUB_ACCOUNT)
    },

    schedule({ sid, startTime, viewCode, viewUrl }) {
      close()
      const url = textOf(viewUrl)
      start(
        Number(viewCode) === 1 && url
          ? pageActions.handleWebWindowOpen({ data: { url } })
          : pageActions.openSchedulePage({ type: 'detail', id: sid, date: startTime }),
      )
    },

    JIRA({ key }) {
      const url = `${getJiraDomain()?.webHost}/browse/${encodeURIComponent(key)}`
      start(pageActions.handleWebWindowOpen({ data: { url } }))
    },

    dept({ name, deptId }) {
      const { qz_id: qzId, tenant_id: tenantId } = vuexBridge.getLogonUser() ?? {}
      void router.replace({
        path: `/main/contacts/org/${qzId}`,
        query: pageQuery({ qzId, tenantId, qzName: name, deptId }),
      })
      close()
    },
  }

  /** The keyword is remembered, unless the answer is false. */
  const finds: Omit<Open, keyof typeof places | 'message'> = {
    recentContacts: ({ id }) => goToMessage(id, typeOf(id)),
    friends: ({ id }) => goToMessage(id, CHAT),
    outerMember: ({ memberId, id }) => goToMessage(memberId || id, CHAT),
    group: ({ id }) => goToMessage(id, GROUP_CHAT),
    subscriptions: ({ id }) => goToMessage(id, PUB_ACCOUNT),
    pendingNotice: hit => openTodo(hit),
    workNotice: hit => openNotice(hit, router),

    contacts(hit) {
      if (!canWriteTo(hit)) {
        Toast(lang('您无权对该用户发起会话'))
        return false
      }
      const { type, name, avatar } = hit
      const id = textOf(hit.memberId)
      if (type === 'digitalAiAssistant') {
        void router.replace(`/main/im/${hit.id || id}/digitalAiAssistantDigest/0`)
        return close()
      }
      if (isTenantAssistant(hit.id)) return goToMessage(hit.id, PUB_ACCOUNT)
      const rosters = KWIMCache.getRosterManager()
      if (name && !rosters.get(id)?.name) rosters.updateCache({ id, name, photo: avatar || '', force: true })
      goToMessage(id, CHAT)
    },

    g_apps(_, trigger) {
      if (trigger === 'keyboard') host.openSelectedTile()
      close()
    },

    documents(hit) {
      if ('deleteFlag' in hit && (hit.deleteFlag === null || Number(hit.deleteFlag) === 1)) {
        Toast(lang('文件已删除'))
        return false
      }
      start(pageActions.previewFile(hit))
    },
  }

  /** Closing the popup empties the keyword, so it is taken first. */
  const remembered = <Key extends CategoryKey>(open: Open[Key]): SearchCategory<Key>['onclick'] =>
    function onclick(hit, trigger) {
      const { keyword } = host
      if (open(hit, trigger) !== false) $eventbus.$emit('onSaveSearchRecord', keyword)
    }

  const wrapped = Object.entries(finds).map(([key, open]) => [key, remembered(open as Open[CategoryKey])])
  return { ...places, ...Object.fromEntries(wrapped), message: openMessage } as Open
}
