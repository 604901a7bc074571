import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import type { RosterEntry } from './contacts'

const PAGE_SIZE = 500
const MOST_PAGES = 10
const MOST_TRIES = 3
/** Grows with every try. */
const PAUSE = 1000

/** The user's contacts. A page that cannot be had is left out, as long as another one comes. */
export function rosterList(chat: KWIMChat) {
  const { http, own } = imService(chat)
  const { clock, logger } = chat.surroundings

  async function fetchRosterPage(page: number): Promise<RosterEntry[]> {
    const entries = await http.get<unknown>(own`roster/page`, { params: { page, size: PAGE_SIZE } })
    if (!Array.isArray(entries)) throw new Error('the answer is not a list')
    return entries
  }

  async function fetchRosterPageWithRetry(page: number): Promise<RosterEntry[] | undefined> {
    for (let tries = 1; tries <= MOST_TRIES; tries++) {
      try {
        return await fetchRosterPage(page)
      } catch (err) {
        logger.error({ message: '分页请求失败', extra: { page, tries, err } })
      }
      if (tries < MOST_TRIES) await new Promise<void>(done => clock.after(PAUSE * tries, done))
    }
    logger.error({ message: '分页请求失败，已达最大重试次数', extra: { page, limit: MOST_TRIES } })
  }

  return {
    getRosterItems: operation(async () => {
      const all: RosterEntry[] = []
      let isMissing = false
      for (let page = 1; page <= MOST_PAGES; page++) {
        const entries = await fetchRosterPageWithRetry(page)
        if (!entries) {
          // a service that is away has no other page either, and is asked for all of them later
          if (isMissing && !all.length) break
          isMissing = true
          logger.warn({ message: '分页请求失败，跳过继续下一页', extra: { page } })
          continue
        }
        all.push(...entries)
        if (entries.length < PAGE_SIZE) break
      }
      if (isMissing && !all.length) throw new Error('no contacts could be had')
      const jidUtil = chat.getJIDUtil()
      return recordsIn(all).map(entry => ({ ...entry, id: jidUtil.getID(entry.jid) ?? '' }))
    }),
  }
}
