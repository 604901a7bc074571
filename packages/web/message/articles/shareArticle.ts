/*
 * Sends an article as a link message to the conversations the user picks. shareArticle opens the
 * picker, and its onConfirm builds the link once and sends it to each target without waiting for
 * the results. The address is filled by articleAddress alone, so the token placeholder stays for
 * whoever opens the link.
 */
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import type { ChatType } from '#im/client'
import { Toast } from '#web/base'
import {
  type PickerResult,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'
import { type Article, articleAddress } from './articleRecord'

/** Other clients read every field, and one of them under this very name. */
function linkTo({ title, thumbId, contentSourceUrl }: Article, message: IMMessage) {
  // The conversation's own space comes first; not every kind of opposite has one, hence the check
  // before the user's current space is taken.
  const { opposite } = message
  return {
    backgroundColor: '',
    checkQz: false,
    content: title,
    extend_type: 'shareMessage',
    forbid_forwaed: false,
    from_id: '0',
    from_name: '',
    from_type: '0',
    icon: thumbId,
    markImg: '',
    qz_id: (opposite && 'spaceId' in opposite && opposite.spaceId) || vuexBridge.getLogonUser()?.qz_id,
    qz_name: '',
    show_img: '',
    textColor: '',
    title,
    // without the sharer's token
    url: articleAddress(contentSourceUrl, message),
  }
}

/** Lets the user pick conversations, and sends each a link to the article. */
export async function shareArticle(article: Article, message: IMMessage): Promise<void> {
  function onConfirm(picked: PickerResult) {
    // Only a warning: the sending goes on to all who were picked.
    if (splitNoCommonTenantMembers(picked).length) {
      Toast(lang('因安全限制，部分用户可能无法接收到消息'))
    }
    const extend = linkTo(article, message)
    // A target without a type counts as a single chat, and one without an id is addressed by its
    // member_id.
    for (const { id, member_id, type = 'chat' } of normalizeSelectedMembers(picked)) {
      void KWIMCache.getMessageManager().sendMessage({
        to: id || member_id || '',
        type: type as ChatType,
        contentType: 2,
        body: { content: article.title, extend },
      })
    }
  }

  await pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
      maxSelectCount: 100,
      headTitle: lang('选择成员'),
      onConfirm,
    },
  })
}
