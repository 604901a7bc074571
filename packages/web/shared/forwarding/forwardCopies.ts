/*
 * Sends content on to the conversations that the user picks, and tells him who got it. A request
 * from another window opens the picker; once confirmed, its result loses the strangers, becomes
 * one list and passes the executive rules, and whoever remains goes to `sendMessage`. An image
 * leaves through the page actions, everything else through the message manager, one message for
 * each target.
 */
import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { Toast } from '#web/base'
import {
  type PickerResult,
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from './targets'
import { tellReached } from './forwardToast'
import { filterExecutiveMembers } from './executiveMode'
import { attempt } from '#common/attempt'

const plainText = 2

const focusWindow = (id?: number) => {
  if (id) void attempt('聚焦窗口', () => askShell('window.setFocus', id))
}

/**
 * A reported failure resolves to false instead of rejecting, so that `Promise.all` in
 * `sendMessage` still waits for the other targets.
 */
const sendTo = (target: SelectedTarget, contentType: number, content: Fields) =>
  new Promise<boolean>(resolve => {
    void KWIMCache.getMessageManager().sendMessage({
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      contentType,
      body: { content },
      success: () => resolve(true),
      error: () => resolve(false),
    })
  })

/** Sends one content to several conversations. The user is told who got it, once it has left. Answers whether somebody has. */
export async function sendMessage(targets: SelectedTarget[], { contentType, ...content }: Fields) {
  if (!targets.length) return false
  // An image goes before everything else: with `base64` filled, the content type and the other
  // fields are not used.
  const image = textOf(content.base64)
  // A rejection becomes an empty list, which `tellReached` reports as a failed forward.
  if (image) return tellReached(await pageActions.sendImageToTargets({ targets, image }).catch(() => []))
  const type = numberIn(contentType) || plainText
  const isSent = await Promise.all(targets.map(target => sendTo(target, type, content)))
  // `Promise.all` keeps the order of the targets, so the index finds the right answer.
  return tellReached(targets.filter((_target, index) => isSent[index]))
}

/** Another window wants to send something on: the user chooses to whom. `reached` hears that somebody has got it. */
export async function launchSelectMembers(request: Fields, reached = () => {}): Promise<void> {
  const content = fieldsOf(request.content)
  const windowId = numberIn(request.windowId)

  function onConfirm(result: PickerResult) {
    // Has to come before the list is made: it takes the strangers out of `result.members` itself,
    // and `normalizeSelectedMembers` reads what is left there.
    const strangers = splitNoCommonTenantMembers(result)
    filterExecutiveMembers(normalizeSelectedMembers(result), targets => {
      // With nobody left the asking window gets the focus back, and `sendMessage` answers false,
      // so `reached` is not called.
      if (!targets.length) focusWindow(windowId)
      if (strangers.length) Toast(lang('因安全限制，部分用户可能无法接收到消息'))
      void sendMessage(targets, content).then(isThere => isThere && reached())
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
