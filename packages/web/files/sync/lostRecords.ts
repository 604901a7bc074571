import { lostTablesKey } from '#constant/dbSchema'
import { lang } from '#common/language'
import { DBManager } from '#im/database'
import { confirm } from '#web/base'

/**
 * A damaged database may have taken with it what no service could say again. The user hears of it until he has read it.
 * Answers with whether records of synchronised folders are among it.
 */
export async function tellLostRecords(): Promise<boolean> {
  const { manager } = DBManager
  const lost = await manager.readCache({ keyword: lostTablesKey })
  if (!lost) return false
  confirm({
    message: lang('本地数据曾损坏，部分同步文件夹或传输记录可能已丢失，请在云同步中检查'),
    noCancel: true,
    success: () => void manager.deleteCache(lostTablesKey),
  })
  return lost.includes('fileSync')
}
