import { type PendantInfo } from '#common/vuexBridge'
import { call } from './call'

export const pile = {
  getPendantsOfAvatar: ({ qzId }: { qzId?: string | number }) =>
    call.get<PendantInfo>('/sorrel-ec-link/avatarPlugin/pc/getAvatarPlusAllInOne', { qzId }, { qzId }),
}
