import { logger } from '#common/logger'
import { DBManager } from '#im/database'

/** Where the client finds the copy of a file that it downloaded last. */
export async function getLocationByFid(fid: string): Promise<string | undefined> {
  if (!fid) return
  try {
    return await DBManager.file.getPathByFid(fid)
  } catch (error) {
    logger.error({ message: '按fid查询下载路径失败', extra: { fid, error } })
  }
}
