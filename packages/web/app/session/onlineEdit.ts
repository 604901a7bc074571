import { logger } from '#common/logger'
import { storage, storageKeys } from '#common/storage'
import { isError } from '#http'
import { type FileSupport, getFileSupport, getUserAuth } from '#http/callbacks/index'
import { useUserStore } from '#web/base'

/** Whether the user may edit files online. */
export async function checkUserWpsAuth(): Promise<void> {
  const user = useUserStore()
  const { member_id: memberId = '', token: accessToken, qz_id } = user.userInfo
  const authority = await getUserAuth({ memberId, accessToken, qz_id })
  if (isError(authority)) {
    return logger.error({ message: '用户WPS编辑授权获取失败', extra: { message: authority.message } })
  }
  const permission = authority?.permission
  user.update_userinfo({ userInfo: { ...user.userInfo, permission } })
  storage.set(storageKeys.editRight, permission)
}

/** Which kinds of files can be read and changed online. Only what is new since the last time is sent. */
export async function initLocalWpslist(): Promise<void> {
  const known = storage.get<FileSupport>(storageKeys.previewTypes, {})
  const reply = await getFileSupport({ ts: known.nextTs ?? -1 })
  if (isError(reply)) return
  storage.set(storageKeys.previewTypes, reply.update ? reply : { ...known, nextTs: reply.nextTs })
}
