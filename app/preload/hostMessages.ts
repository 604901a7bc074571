/** Marks window messages that the client itself posts into a hosted page: they never go back to it. */
export const ownSource = 'korvanePreload'

export const isOwnMessage = (data: unknown): boolean =>
  typeof data === 'object' && data !== null && 'messageSource' in data && data.messageSource === ownSource

const isRecord = (data: unknown): data is Record<string, unknown> => typeof data === 'object' && data !== null

/**
 * Window messages that the page hears and that may be meant for the client: pages post much else, to themselves. `frame`
 * is the origin of another site's frame that sent it, and missing when the page itself did. The client believes frames as
 * it does pages: by where they come from.
 */
export const onPageMessage = (
  listener: (data: unknown, frame?: string) => void,
  isMeant = (_data: Record<string, unknown>) => true,
): void =>
  addEventListener('message', ({ data, origin, source, isTrusted }) => {
    if (!isTrusted || isOwnMessage(data) || !isRecord(data) || !isMeant(data)) return
    listener(data, source === window || origin === location.origin ? undefined : origin)
  })

/** "/8.5.2 " of the user agent. */
export const versionOf = (userAgent: string): string =>
  /\/(\d+\.\d+\.\d+)\s/.exec(`${userAgent} `)?.[1] ?? '7.6.21'

/** The word after "locale=" or "webviewLocale=". */
export const localeOf = (userAgent: string, key: string): string =>
  userAgent.split(`${key}=`)[1]?.split(' ')[0] || 'zh_CN'
