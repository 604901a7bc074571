import { givenFields, textOf } from '#common/json'
import { storageKeyStarts } from '#common/storage'
import type { GroupRecord, GroupTransfer } from '#im/client'
import type { GroupInfoRecord } from '#im/database'
import { KWIMCache } from '../cache'
import { currentSession } from '../session'
import type { IMGroup } from '../groups/group'
import { askForGroup } from '../groups/information'
import { spellUtil } from '../spelling'
import type { GroupUpdate } from '../types'

const groups = () => KWIMCache.getGroupManager()

/** The page then asks the business service about the group, whose new row knows nothing of that. */
function storeGroup(group: GroupRecord): void {
  const success = () => KWIMCache.callbacks.onGetGroupInfoByImGroupId?.([group.id])
  void KWIMCache.database.digest.insertGropinfo(group as GroupInfoRecord, { success })
}

/** A group was founded, or something about one has changed. */
export function onGroupUpdate(given: GroupRecord): void {
  groups().changes.note(given.id)
  if (given.type === 'create') return storeGroup(given)
  const update = { ...given, name: nameOf(given), strong: true }
  const { id } = update
  const known = groups().get(id)
  const wasBanned = known?.banned ?? false
  if (known && isWhole(update, known)) known.clearMemberCache()
  storeDescription(update)
  const group = groups().updateCache({ ...update, members: changeMembers(update, known) } as GroupUpdate)
  if (!group) return
  KWIMCache.callbacks.onGroupUpdate?.(group, update)
  if (invitesUser(update)) enterGroup(update)
  tellBanned(group, update, wasBanned)
}

function nameOf({ name, naturalLanguageName, members, type }: GroupRecord): string | undefined {
  const given = name || textOf(naturalLanguageName)
  const hasOthers = members && (type === 'kickmember' || type === 'invite')
  return given || (hasOthers ? groups().getJoinName({ members }) : undefined)
}

function isWhole({ members, numberOfMembers }: GroupRecord, known: IMGroup): boolean {
  return Boolean(members && members.length >= (numberOfMembers ?? known.numberOfMembers))
}

/** What the update does not say stays as it is stored. */
function storeDescription(update: GroupRecord): void {
  const { id, name, whiteList, blackList, numberOfMembers } = update
  const { banned, maxUsers, memberAtAll, safeModel, superFlag } = update
  const spelling = name && {
    name,
    initial: spellUtil.getInitial(name),
    integrated: spellUtil.getIntegrated(name),
  }
  const description = { id, banned, maxUsers, memberAtAll, numberOfMembers, safeModel, superFlag }
  const lists = { whiteList, blackList }
  void KWIMCache.database.digest.updateGroupInfo(givenFields({ ...description, ...lists, ...spelling }))
}

/** Whom the update is about: it names them in a list, or in a record. */
const whomOf = ({ operhand }: GroupRecord): string[] => Object.values(operhand ?? {})

/** Large groups are told of with their first members alone: then only those change whom the update is about. */
function changeMembers(update: GroupRecord, known?: IMGroup): GroupRecord['members'] {
  const { id, type, members, numberOfMembers } = update
  const concerned = whomOf(update)
  const { digest } = KWIMCache.database
  const removed = type === 'kickmember' ? concerned : []
  // a list that is being loaded may still name them
  for (const memberId of removed) known?.removeMember(memberId)
  if (members && members.length === numberOfMembers) {
    void digest.deleteGroupMembers({ groupId: id })
    void digest.insertGroupMemeber(members, id)
    return members
  }
  if (known) known.loadedMember = false
  for (const memberId of removed) void digest.deleteMemberById({ groupId: id, memberId })
  return type === 'invite' ? [...(members ?? []), ...concerned.map(memberId => ({ id: memberId }))] : members
}

const invitesUser = (update: GroupRecord) =>
  update.type === 'invite' && whomOf(update).some(id => id.split('.', 1)[0] === KWIMCache.chat.getUserID())

/** The user is new in the group: its details are loaded, and its announcement is shown again. */
function enterGroup(update: GroupRecord): void {
  const { id } = update
  const isCurrent = currentSession()
  function take(group: GroupRecord) {
    if (!isCurrent()) return
    groups().updateCache({ ...group, strong: true } as GroupUpdate)
    storeGroup(group)
  }
  void askForGroup(id).then(take, () => isCurrent() && storeGroup(update))
  const key = storageKeyStarts.announcementClosed + KWIMCache.chat.getUserID()
  KWIMCache.storage.set(key, { ...KWIMCache.storage.get<object>(key), [id]: false })
}

function tellBanned(group: IMGroup, update: GroupRecord | GroupTransfer, wasBanned: boolean): void {
  if (group.banned !== wasBanned) KWIMCache.callbacks.onGroupBannedChanged?.(group, update, group.banned)
}

/** A group has another owner. */
export function onTransferGroupOwner(transfer: GroupTransfer): void {
  const { id, members } = transfer
  groups().changes.note(id)
  const wasBanned = groups().get(id)?.banned ?? false
  const group = groups().updateCache({ ...transfer, strong: true } as GroupUpdate)
  if (!group) return
  if (members.length) void KWIMCache.database.digest.insertGroupMemeber(members, id)
  KWIMCache.callbacks.onTransferGroupOwner?.(group, transfer)
  tellBanned(group, transfer, wasBanned)
}
