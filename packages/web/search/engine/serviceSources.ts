/*
 * These sources ask the services, and for applications also this computer, and turn each reply
 * into hits and, where it can be told, whether more will follow. Most requests pass through
 * `answerOf`, which makes a missing network or an error reply a rejection, so the code after it
 * deals with good replies alone. The query comes in with a page counted from 1 and with the host,
 * from which the schedule and document sources read the tab and the filters. `g_apps` is the one
 * that shows hits before its final result.
 */
import { readFields, textOf } from '#common/json'
import { type ServiceError, isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { useCommonStore } from '#web/base'
import { filterUnsupportedApps } from '#web/shared/applications/appList'
import { findStoredApps } from '#web/shared/applications/storedApps'
import { searchJiraIssues } from '../tracker/searchIssues'
import type { FoundApp } from '../types'
import { pageSize } from './categories'
import type { Sources } from './sources'

/** All of them at once. */
const mostOuterMembers = 1000

/** Without a network nobody waits for an answer. */
async function answerOf<Reply>(request: () => Promise<Reply | ServiceError>): Promise<Reply> {
  // This stands before `request()` is called, which is why callers hand over a function: offline,
  // nothing is sent.
  if (!useCommonStore().onLine) throw new Error('offline')
  const reply = await request()
  // A refusal arrives as a value. Thrown, it becomes the rejection that `Source` promises.
  if (isError(reply)) throw reply
  return reply
}

/**
 * A full page is taken as a sign of more. If the hits end exactly at a page's edge, the last page
 * still reads as full.
 */
const isFull = ({ length }: readonly unknown[]) => length >= pageSize

/**
 * The given fields are spread first, so that the cleaned texts win. An entry given as a string is
 * marked as a web app; for others the spread of `false` adds nothing.
 */
const appOf = (given: unknown): FoundApp => {
  const app = readFields(given)
  return {
    ...app,
    serviceCode: textOf(app.serviceCode),
    name: textOf(app.name) || textOf(app.serviceName),
    icon: textOf(app.icon) || textOf(app.serviceIcon),
    ...(typeof given === 'string' && { isWebApp: true }),
  }
}

/** Epoch seconds, or nothing without a day. */
const secondsOf = (day: string, time: string) => (day ? Date.parse(`${day}T${time}`) / 1000 : '')

export const serviceSources: Pick<
  Sources,
  'contacts' | 'outerMember' | 'g_apps' | 'schedule' | 'documents' | 'subscriptions' | 'JIRA' | 'dept'
> = {
  async contacts({ keyword, page }) {
    const query = { keywords: keyword, pageNum: page, pageSize, crossTenant: 1, tenantId: '' }
    const hits = (await answerOf(() => serviceApi.globalsearch.searchMember(query))) ?? []
    return { hits, hasMore: isFull(hits) }
  },

  async outerMember({ keyword }) {
    const paging = { page: 1, count: mostOuterMembers, pageNum: 1, pageSize: mostOuterMembers }
    const hits = await answerOf(() => serviceApi.contacts.searchOutUser({ keywords: keyword, ...paging }))
    // the service sends them all, so the tab has nothing to fetch
    return { hits: Array.isArray(hits) ? hits : [], noMore: true }
  },

  /** The user's own applications are found on this computer, and come first. */
  async g_apps({ keyword, page, show }) {
    // On later pages the stored ones would come a second time.
    const stored = page === 1 ? filterUnsupportedApps(await findStoredApps(keyword)) : []
    // Shown before the service is asked, so they are on view even if that request fails.
    if (stored.length) show({ hits: stored, hasMore: true })
    // This service counts pages from 0, so page 1 is sent as 0.
    const query = { keywords: keyword, type: 'service', page: page - 1, size: pageSize }
    const { data } = await answerOf(() => serviceApi.globalsearch.searchAppList(query))
    const apps = data?.content ?? []
    // Fullness is measured before filtering: a full page from which one unsupported app is dropped
    // would otherwise look like the last.
    return { hits: [...stored, ...filterUnsupportedApps(apps.map(appOf))], hasMore: isFull(apps) }
  },

  async schedule({ keyword, host }) {
    const type = host.selectedTab === 'all' ? 'ALL' : 'SCHEDULE'
    const reply = await answerOf(() => serviceApi.globalsearch.searchSchedule({ keyword, type }))
    const { color, total = 0 } = reply
    const hits = (reply.data ?? []).map(schedule => ({ ...schedule, color }))
    // A hit is put on top in the schedule tab alone, not among all results.
    const top = type === 'SCHEDULE' ? hits.find(({ isTop }) => isTop) : undefined
    // 3 hits of 12 give `false`, there is more. 12 of 12, or a reply without a total, leave it
    // undecided.
    return { hits, noMore: hits.length < total ? false : undefined, top }
  },

  async documents({ keyword, status, host }) {
    // The times run from the first second of one day to the last of the other, so the same day
    // chosen twice covers all of it. Without a zone in the text, they are local time.
    const reply = await answerOf(() =>
      serviceApi.globalsearch.searchFile({
        keyword,
        fileExtTypeList: host.fileType,
        startTime: secondsOf(host.startTime, '00:00:00'),
        endTime: secondsOf(host.endTime, '23:59:59'),
        fileFrom: status,
        highlightLength: 100,
      }),
    )
    return { hits: reply.list ?? [] }
  },

  async subscriptions({ keyword, page }) {
    const { pubAcctDisplayVos } = await answerOf(() =>
      serviceApi.globalsearch.searchPubaccounts({ keyword, pageNo: page, pageSize }),
    )
    const { PUBACCOUNT } = KWIMCache.getConfig().DEFAULT_PHOTO
    // The whole `pubAccId` is kept, and what stands before its first dot becomes the id: "12.7"
    // gives "12".
    const hits = (pubAcctDisplayVos ?? []).map(({ pubAccId, pubAccName, desc, icon, szId, szName }) => ({
      pubAccId,
      id: pubAccId.split('.')[0]!,
      name: pubAccName,
      description: desc,
      photo: icon || PUBACCOUNT,
      spaceId: szId,
      spaceName: szName,
    }))
    return { hits, hasMore: isFull(hits) }
  },

  JIRA: async ({ keyword }) => ({ hits: await searchJiraIssues(keyword) }),

  async dept({ keyword }) {
    const { contactsDeptInfoList } = await answerOf(() => serviceApi.contacts.searchDeptList({ keyword }))
    const hits = (contactsDeptInfoList ?? []).map(dept => {
      // A department without a parent's name shows its own there.
      const parentOrgName = dept.parentOrgName || dept.name
      return { ...dept, parentOrgName, content: parentOrgName }
    })
    return { hits }
  },
}
