/** Marks window messages that the client itself posts into a hosted page: they never go back to it. */
export const ownSource = 'korvanePreload'

export const isOwnMessage = (data: unknown): boolean =>
  typeof data === 'object' && data !== null && 'messageSource' in data && data.messageSource === ownSource

/** What a message asks for. Pages post much else, to themselves. */
const typeOf = (data: unknown) =>
  typeof data === 'object' && data !== null && 'type' in data && typeof data.type === 'string'
    ? data.type
    : ''

/**
 * Window messages that the page hears, of the types that concern the client. `frame` is the origin of another site's frame that sent it, and missing when
 * the page itself did. The client believes frames as it does pages: by where they come from.
 */
export const onPageMessage = (
  listener: (data: unknown, frame?: string) => void,
  isMeant: (type: string) => boolean = Boolean,
): void =>
  addEventListener('message', ({ data, origin, source, isTrusted }) => {
    if (!isTrusted || isOwnMessage(data) || !isMeant(typeOf(data))) return
    listener(data, source === window || origin === location.origin ? undefined : origin)
  })

/** "/8.5.2 " of the user agent. */
export const versionOf = (userAgent: string): string =>
  /\/(\d+\.\d+\.\d+)\s/.exec(`${userAgent} `)?.[1] ?? '7.6.21'

/** The word after "locale=" or "webviewLocale=". */
export const localeOf = (userAgent: string, key: string): string =>
  userAgent.split(`${key}=`)[1]?.split(' ')[0] || 'zh_CN'
