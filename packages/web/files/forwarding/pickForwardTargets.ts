/*
 * Opens the member picker as a web dialog and turns its callbacks into one promise. A confirmed
 * choice is normalized and filtered before it resolves; cancelling or closing gives an empty list,
 * and a dialog that cannot be opened rejects.
 */
import type { MemberPickerResult } from '#common/hostedPages'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { Toast } from '#web/base'
import { filterExecutiveMembers } from '#web/shared/forwarding/executiveMode'
import {
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'

const mostTargets = 10

/** Lets the user choose to whom something is sent on, and write a line beside it. Empty when he gives up. */
export const pickForwardTargets = (sent: string): Promise<SelectedTarget[]> =>
  new Promise((resolve, reject) => {
    // The filter answers through a callback, and the dialog may close before that. Without this
    // flag the closing would resolve with an empty list first, and the real choice would be lost.
    let isConfirmed = false
    function onConfirm(result: MemberPickerResult) {
      isConfirmed = true
      const strangers = splitNoCommonTenantMembers(result)
      filterExecutiveMembers(normalizeSelectedMembers(result), targets => {
        if (strangers.length) Toast(lang('因安全限制，部分用户可能无法接收到消息'))
        resolve(targets)
      })
    }
    pageActions
      .openWebDialog({
        resourceType: 'selectMembers',
        showMessage: true,
        sent,
        meta: {
          crossTenant: 1,
          tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup', 'assistant'],
          maxSelectCount: mostTargets,
          headTitle: lang('选择成员'),
          onConfirm,
          onCancel: () => resolve([]),
        },
        onClose: () => void (isConfirmed || resolve([])),
      })
      .catch(reject)
  })
