import { logger } from '#common/logger'
import { storage, storageKeys } from '#common/storage'
import { type FileSupport, getFileSupport, getUserAuth } from '#http/callbacks/index'
import { useUserStore } from '#web/base'

/** Whether the user may edit files online. */
export async function checkUserWpsAuth(): Promise<void> {
  const user = useUserStore()
  const { member_id: memberId = '', token: accessToken, qz_id } = user.userInfo
  await getUserAuth({
    memberId,
    accessToken,
    qz_id,
    success(authority) {
      const permission = authority?.permission
      user.update_userinfo({ userInfo: { ...user.userInfo, permission } })
      storage.set(storageKeys.editRight, permission)
    },
    error: failure =>
      logger.error({ message: '用户WPS编辑授权获取失败', extra: { message: failure?.message } }),
  })
}

/** Which kinds of files can be read and changed online. Only what is new since the last time is sent. */
export async function initLocalWpslist(): Promise<void> {
  const known = storage.get<FileSupport>(storageKeys.previewTypes, {})
  await getFileSupport({
    ts: known.nextTs ?? -1,
    success: reply =>
      storage.set(storageKeys.previewTypes, reply.update ? reply : { ...known, nextTs: reply.nextTs }),
  })
}
