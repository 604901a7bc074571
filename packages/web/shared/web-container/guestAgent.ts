interface Agent {
  /** Given by the screen; else the page's own is taken. */
  specified?: string
  own: string
  version: string
  locale: string
  syncCookies: boolean
  isPrivate: boolean
}

const product = 'korvane'

/** The user agent of a hosted page. The service's pages and the page's bridge read version and language from it. */
export function guestAgent({ specified, own, version, locale, syncCookies, isPrivate }: Agent) {
  const words = [specified || own, syncCookies && 'SyncJXCookie', `webviewLocale=${locale}`].filter(Boolean)
  const agent = words.join(' ')
  const literal = version.replaceAll('.', '\\.')
  const named = / korvane\/\d+\.\d+\.\d+/.test(agent)
    ? agent
    : agent.replace(new RegExp(`\\S+(?=/${literal} )`), product)
  return isPrivate ? `${named} QuendalPrivateCloud` : named
}
