import type { PageLocation } from '#constant/records'

const absolute = /^(about:blank|https?:|ftp:|file:|mailto:|wss?:|tel:|blob:http|data:image)/

export const isWebAddress = (entry: string): boolean => /^https?:/i.test(entry)

/** The address of one of the client's pages; an absolute address stays as it is. */
export function pageAddress(origin: string, entry: string, { query = {}, hash = '' }: PageLocation = {}) {
  if (absolute.test(entry)) return entry
  // Above a folder of its own, so that a step out of it shows.
  const url = new URL(entry.replace(/^\/+/, ''), `${origin}/pages/`)
  if (!url.href.startsWith(`${origin}/pages/`)) {
    throw new Error(`not a page of the client: ${entry}`)
  }
  url.pathname = url.pathname.slice('/pages'.length)
  for (const [name, value] of Object.entries(query)) {
    if (value !== undefined) url.searchParams.set(name, String(value))
  }
  if (hash) url.hash = hash
  return url.href
}
