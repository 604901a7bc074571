import { logger } from '#common/logger'
import { storage, storageKeys } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { useMainStore } from '../../store/main'

const freshFor = 6 * 60 * 60 * 1000

/** The address of the ornament that a member wears on the avatar; '' for none. */
export function pendantOf(memberId?: string | number) {
  const { memberMap, imgpathMap } = vuexBridge.getPendant()
  const pendant = memberMap?.[String(memberId)]
  return (pendant && imgpathMap?.[pendant]) || ''
}

export const hasPendant = (memberId?: string | number) => !!pendantOf(memberId)

/** Asks who wears what in a space. The caller puts the answer into the store. */
export async function refreshPendants({ qzId }: { qzId?: string | number }) {
  const result = await serviceApi.pile.getPendantsOfAvatar({ qzId })
  if (isError(result)) return void logger.error({ message: '获取头像挂件失败', extra: { result } })
  storage.set(storageKeys.pendantUpdateTime, Date.now())
  return result
}

/** For each return of the user to the conversations; asks at most every six hours. */
export async function refreshPendantsIfStale({
  vltAccessToken,
  qzId,
}: {
  vltAccessToken?: string
  qzId?: string | number
}) {
  const since = Math.abs(Date.now() - storage.get<number>(storageKeys.pendantUpdateTime, 0))
  if (!vltAccessToken || since < freshFor) return
  const pendants = await refreshPendants({ qzId })
  if (pendants) useMainStore().update_pendant_info(pendants)
}
