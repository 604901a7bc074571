import { pagePlatform } from '#common/environment'
import { askShell } from '#common/shell'
import { partsOf } from './folders'
import { type OfflineManifestEntry, offlineAppLog } from './records'

/** The files below a path. Windows cannot open those with very long ones. */
export async function countFilesRecursive(path: string) {
  try {
    return await askShell('fs-count', path)
  } catch (error) {
    offlineAppLog('获取文件数量异常', error)
    return { count: 0, isWindowsSafe: true }
  }
}

/** Whether a copy is whole, and can be read on this system. */
export async function checkCopy(group: string, entry: OfflineManifestEntry) {
  const { count, isWindowsSafe } = await countFilesRecursive(partsOf(group, entry).live)
  const fileIntegrity = count > 0 && count === entry.filesCount
  return { fileIntegrity, platform: fileIntegrity && (isWindowsSafe || pagePlatform() !== 'win32') }
}
