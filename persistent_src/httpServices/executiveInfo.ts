import { clientSession } from '#common/clientSession'
import { isRecord } from '#common/json'
import { logger } from '#common/logger'
import { untilAnswered } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { contacts } from './contacts'
import { isError, isRefused } from './serviceError'

const freshFor = 60 * 60 * 1000
/** When the rules last came. */
let fetchedAt = -Infinity
/** The newest question is the one that is repeated. */
let lastQuestion: object

interface Answer {
  success: (rules: object) => void
  error: (reason: unknown) => void
}

async function ask({ success, error }: Answer) {
  const result = await contacts.allConf()
  if (isRecord(result) && !isError(result)) success(result)
  else error(result)
}

function logFailure(result: unknown) {
  if (!isError(result)) {
    return logger.error({ message: '获取高管信息返回数据异常，跳过存储', extra: { result } })
  }
  const { code, message } = result
  logger.error({ message: '获取高管信息失败', extra: { code, message } })
}

/** Keeps the rules about members whom not everybody may write to, so that screens can ask them at once. */
export function fetchExecutiveInfo() {
  const user = vuexBridge.getLogonUser()?.member_id
  let isWanted = true
  const answer: Answer = {
    success(rules) {
      fetchedAt = Date.now()
      clientSession.executiveInfo(JSON.stringify(rules))
    },
    error(reason) {
      isWanted = !isRefused(reason)
      logFailure(reason)
    },
  }
  lastQuestion = answer
  untilAnswered(options => void ask(options), answer, {
    event: 'allConf',
    isWanted: () => isWanted && lastQuestion === answer && vuexBridge.getLogonUser()?.member_id === user,
  })
}

/** For each return of the user to the window. */
export function fetchExecutiveInfoIfStale() {
  if (Math.abs(Date.now() - fetchedAt) >= freshFor) fetchExecutiveInfo()
}
