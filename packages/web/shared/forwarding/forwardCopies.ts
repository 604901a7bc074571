import { debounceCall } from '#common/calls'
import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { KWIMCache } from '#im/cache'
import { type ChatType } from '#im/client'
import { Toast } from '#web/base'
import {
  type PickerResult,
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from './targets'
import { buildForwardSummary, showForwardToast } from './forwardToast'
import { filterExecutiveMembers } from './executiveMode'
import { attempt } from '#common/attempt'

const plainText = 2
/** The answers of a batch come one soon after the other. */
const pause = 300

const focusWindow = (id?: number) => {
  if (id) void attempt('聚焦窗口', () => askShell('window.setFocus', id))
}

/** Sends one content to several conversations. The user is told who got it. */
export function sendMessage(targets: SelectedTarget[], { contentType, ...content }: Fields) {
  if (!targets.length) return
  const image = textOf(content.base64)
  if (image) {
    pageActions.sendImageToTargets({ targets, image }).catch(() => {})
    return void showForwardToast(buildForwardSummary(targets, targets[0]))
  }
  const sent: SelectedTarget[] = []
  const tellUser = debounceCall(() => {
    showForwardToast(buildForwardSummary(sent, sent.at(-1)))
  }, pause)
  for (const target of targets) {
    void KWIMCache.getMessageManager().sendMessage({
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      contentType: numberIn(contentType) || plainText,
      body: { content },
      success() {
        sent.push(target)
        tellUser()
      },
    })
  }
}

/** Another window wants to send something on: the user chooses to whom. */
export async function launchSelectMembers(request: Fields): Promise<void> {
  const content = fieldsOf(request.content)
  const windowId = numberIn(request.windowId)

  function onConfirm(result: PickerResult) {
    const strangers = splitNoCommonTenantMembers(result)
    filterExecutiveMembers(normalizeSelectedMembers(result), targets => {
      if (!targets.length) focusWindow(windowId)
      if (strangers.length) Toast(lang('因安全限制，部分用户可能无法接收到消息'))
      sendMessage(targets, content)
    })
  }

  await pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
      maxSelectCount: 10,
      headTitle: lang('选择成员'),
      onConfirm,
      onCancel: () => focusWindow(windowId),
    },
  })
}
