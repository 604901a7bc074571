import { clientSession } from '#common/clientSession'
import { isRecord } from '#common/json'
import { logger } from '#common/logger'
import { contacts } from './contacts'
import { isError } from './serviceError'

const freshFor = 60 * 60 * 1000
let fetchedAt = -Infinity

/** Keeps the rules about members whom not everybody may write to, so that screens can ask them at once. */
export async function fetchExecutiveInfo() {
  fetchedAt = Date.now()
  const result = await contacts.allConf()
  if (isError(result)) {
    const { code, message } = result
    return logger.error({ message: '获取高管信息失败', extra: { code, message } })
  }
  if (isRecord(result)) return void clientSession.executiveInfo(JSON.stringify(result))
  logger.error({ message: '获取高管信息返回数据异常，跳过存储', extra: { result } })
}

/** For each return of the user to the window. */
export async function fetchExecutiveInfoIfStale() {
  if (Date.now() - fetchedAt >= freshFor) await fetchExecutiveInfo()
}
