/** Marks window messages that the client itself posts into a hosted page: they never go back to it. */
export const ownSource = 'korvanePreload'

export const isOwnMessage = (data: unknown): boolean =>
  typeof data === 'object' && data !== null && 'messageSource' in data && data.messageSource === ownSource

/** The page's own window messages. */
export const onPageMessage = (listener: (data: unknown, origin: string) => void): void =>
  addEventListener('message', ({ data, origin }) => isOwnMessage(data) || listener(data, origin))

/** "/8.5.2 " of the user agent. */
export const versionOf = (userAgent: string): string =>
  /\/(\d+\.\d+\.\d+)\s/.exec(`${userAgent} `)?.[1] ?? '7.6.21'

/** The word after "locale=" or "webviewLocale=". */
export const localeOf = (userAgent: string, key: string): string =>
  userAgent.split(`${key}=`)[1]?.split(' ')[0] || 'zh_CN'
