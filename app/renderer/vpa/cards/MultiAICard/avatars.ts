import type { DigestChat } from '#common/hostedPages'
import type { CodedDigestData } from '../../digest/codeMembers'
import type { AvatarMember } from '../parts/GroupAvatar.vue'

/** A conversation's picture, or those who stand for it. */
export function avatarOf(
  { businessId = '', businessName, businessType, groupAvatar }: DigestChat,
  rosters: CodedDigestData['oldRosters'],
): string | AvatarMember[] {
  const member = (id: string): AvatarMember => ({ name: '', ...rosters[id], id })
  if (businessType === 'chat') {
    const stranger = { id: businessId, name: businessName, photo: groupAvatar?.photo }
    return [rosters[businessId] ? member(businessId) : stranger]
  }
  if (groupAvatar?.photo) return groupAvatar.photo
  return groupAvatar?.avatars?.length ? groupAvatar.avatars.map(member) : ''
}
