import { isTenantAssistant } from '#common/ids'
import { CHAT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { Digest } from '../types'
import { GROUP_ASSISTANT, foldIdOf } from './foldDigest'
import { isMuted } from './order'

const { CHAT, GROUP_CHAT, PUB_ACCOUNT } = CHAT_TYPE

const isNotification = ({ id }: Digest) => KWIMCache.getConfig().isNotifyMessage(id)
export const unreadOf = (entries: readonly Digest[]) =>
  entries.reduce((sum, { unreadNum }) => sum + unreadNum, 0)

/** Of the AI secretaries, those that the user may use. */
export const isAllowed = ({ id }: Digest): boolean =>
  !isTenantAssistant(id) || KWIMCache.getDigestManager().secretaryList.includes(id)

/** The list of conversations as each tab shows it. */
export function digestFilters() {
  const digests = () => KWIMCache.getDigestManager()

  const isShowPubAccount = (entry: Digest): boolean =>
    entry.type === PUB_ACCOUNT &&
    Boolean(entry.from) &&
    !isMuted(entry) &&
    !isNotification(entry) &&
    isAllowed(entry)

  const getListByLabel = (labelId: string | number): Digest[] =>
    digests().digestList.filter(
      ({ from }) => from instanceof IMGroup && from.groupLabelId === String(labelId),
    )

  const getUnreadList = (): Digest[] =>
    digests()
      .getAll()
      .filter(entry => {
        if (!entry.unreadNum) return false
        if (entry.type === CHAT || entry.type === GROUP_CHAT) return !isMuted(entry)
        return isShowPubAccount(entry)
      })

  return {
    isShowPubAccount,
    getListByLabel,
    getUnreadList,

    getAllList: (): Digest[] =>
      digests()
        .getAll()
        .filter(entry => entry.type !== 'todo' && (entry.type !== PUB_ACCOUNT || isAllowed(entry))),

    getChatList: (): Digest[] =>
      digests()
        .getAll()
        .filter(({ type }) => type === CHAT),

    /** The conversations that the user has put into a list of their own. */
    getCustomList: (ids: Record<string, unknown>): Digest[] =>
      [...(digests().getFoldCache(foldIdOf(GROUP_ASSISTANT)) ?? []), ...digests().getAll()].filter(entry => {
        if (!ids[entry.id]) return false
        return (
          entry.type === CHAT || entry.type === GROUP_CHAT || (entry.type === PUB_ACCOUNT && isAllowed(entry))
        )
      }),

    getPubaccountList: (): Digest[] =>
      digests().digestList.filter(
        entry => entry.type === PUB_ACCOUNT && entry.id !== 'notify_vmail' && !isNotification(entry),
      ),

    getUnreadByLabels: (labelId: string | number): number =>
      unreadOf(getListByLabel(labelId).filter(entry => !isMuted(entry))),

    /** 0 until it is known what is muted. */
    getUnreadListNum: (): number =>
      KWIMCache.getProfileManager().getMuteInfo() ? unreadOf(getUnreadList()) : 0,
  }
}
