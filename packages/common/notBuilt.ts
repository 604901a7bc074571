import { getLang } from './language'
import { logger } from './logger'

let tellUser = (_text: string) => {}

/** How the page shows short messages; its entry says so once. */
export const tellUserBy = (show: typeof tellUser) => void (tellUser = show)

/** Stands in for work that nobody has built yet and no click asked for: the log is told, and the promise fails. */
export function notBuiltWork(name: string): Promise<never> {
  logger.warn({ message: '功能尚未实现', extra: { name } })
  return Promise.reject(new Error(`notBuilt: ${name}`))
}

/** Stands in for what nobody has built yet: the user is told, the log too, and the caller's promise fails. */
export function notBuilt(name: string): Promise<never> {
  tellUser(getLang('该功能还在开发中'))
  return notBuiltWork(name)
}
