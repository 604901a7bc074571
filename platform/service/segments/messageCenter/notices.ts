/*
 * Serves notices to two kinds of client from the same store: the conversation list, with plain
 * objects, and the notification centre, with replies wrapped by centre. Both route builders run
 * once per account, so work notices and alerts share code but keep separate paths and data.
 * Handlers fetch the member's notices anew on each request, and marking goes back through the same
 * store, so a change made in one view shows in the other.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import { noticeCategories } from '../../work/categories'
import type { NoticeAccount } from '../../work/notices'
import { centre, idsIn, isBetween, pageOf } from './reply'
import { categoriesFor, placeCategories } from './todos'

const me = (call: Call) => String(call.member)

/** What the conversation list asks for: messages with their state. */
function listRoutes(path: string, account: NoticeAccount): Routes {
  const status = `/work-notify-support/rest/v1/notify${path}/status`
  const all = (call: Call) => call.backend.notices.of(me(call), account)
  const unread = (call: Call) => call.backend.notices.unread(me(call), account)
  // Without isRead the comparison sets readAt against itself and lets both read and unread
  // through; false or true keeps only that state.
  const list =
    (isRead?: boolean) =>
    (call: Call): object => {
      // A missing or zero ts means no upper bound. With offset 20 and no limit the slice runs from
      // 20 to 40.
      const before = Number(call.params.ts) || Infinity
      const start = Number(call.query.offset) || 0
      const found = all(call)
        .filter(
          ({ readAt, createdAt }) => createdAt <= before && Boolean(readAt) === (isRead ?? Boolean(readAt)),
        )
        .slice(start, start + (Number(call.query.limit) || 20))
      // The store is passed as the second argument of map because history is handed over detached
      // and would otherwise lose its "this". The unread number covers the whole account, not just
      // this page.
      return { list: found.map(call.backend.notices.history, call.backend.notices), unread: unread(call) }
    }
  const mark = (isRead: boolean) => (call: Call) => {
    call.backend.notices.mark(me(call), account, isRead, idsIn(call, 'notifyIds'))
    return {}
  }
  return {
    [`GET ${status}/unread`]: call => ({ unread: unread(call) }),
    [`GET ${status}/web/:me/unread/before/:ts`]: list(false),
    [`GET ${status}/web/:me/read/before/:ts`]: list(true),
    // Ids that are not among the member's notices of this account are skipped, and the answer
    // follows the store's order, not that of the request.
    [`GET ${status}/web/:me/notify`]: call => {
      const ids = idsIn(call, 'notifyIds')
      const found = all(call).filter(({ id }) => ids.includes(id))
      return { list: found.map(call.backend.notices.history, call.backend.notices) }
    },
    [`GET ${status}/history/version/:after/:upTo`]: () => ({ list: [], unread: 0 }),
    [`GET ${status}/history/timestamp/recently`]: list(),
    // No ids are passed here, unlike in mark, because the route concerns the whole account.
    [`POST ${status}/batch/all/read`]: call => {
      call.backend.notices.mark(me(call), account, true)
      return {}
    },
    [`POST ${status}/read`]: mark(true),
    [`POST ${status}/unread`]: mark(false),
  }
}

/** The notification centre of one account. */
function centreRoutes(kind: string, account: NoticeAccount): Routes {
  const path = '/client/mobile/notify'
  const all = (call: Call) => call.backend.notices.of(me(call), account)
  const mark = (isRead: boolean) => (call: Call) => {
    call.backend.notices.mark(me(call), account, isRead, idsIn(call, 'notifyId'))
    return centre()
  }
  const records = (call: Call, found: ReturnType<typeof all>) =>
    found.map(call.backend.notices.record, call.backend.notices)
  return {
    [`GET ${path}/${kind}/PC/query`]: call => {
      const isRead = call.text('readStatus') === 'READ'
      // The chosen field serves both the time bounds and the sorting, so with "utime" startTs and
      // endTs are compared with the time of reading.
      const time = call.text('sortFiled') === 'utime' ? 'readAt' : 'createdAt'
      const categories = [...idsIn(call, 'cateIds'), ...idsIn(call, 'catid2nd')]
      // Asking for a parent category also takes in its direct children: if "a" and "b" have the
      // parent "p", a request for "p" looks for p, a and b. No category at all means no
      // restriction.
      const parents = noticeCategories[account].filter(({ parent }) => parent && categories.includes(parent))
      const wanted = [...categories, ...parents.map(({ cid }) => cid)]
      const found = all(call)
        .filter(
          notice =>
            Boolean(notice.readAt) === isRead &&
            (!wanted.length || wanted.includes(notice.category)) &&
            `${notice.title} ${notice.content}`.includes(call.text('keyword')) &&
            isBetween(notice[time], call.text('startTs'), call.text('endTs')),
        )
        .sort((one, other) => other[time] - one[time])
      return centre(records(call, pageOf(call, found)))
    },
    [`GET ${path}/${kind}/PC/incremental`]: call => {
      const since = Number(call.query.ts) || 0
      // Oldest changes come first so that a cut by the limit leaves the later ones for the next
      // call. With since 100, limit 2 and changes at 120, 150 and 180, the answer holds 120 and
      // 150 with nextTs 150, and the next call brings 180.
      const changed = all(call)
        .filter(({ changedAt }) => changedAt > since)
        .sort((one, other) => one.changedAt - other.changedAt)
        .slice(0, Number(call.query.limit) || 1000)
      return centre({ data: records(call, changed), nextTs: changed.at(-1)?.changedAt ?? since })
    },
    [`GET ${path}/category/${kind}/PC/queryAll`]: call => {
      const unread = all(call).filter(({ readAt }) => !readAt)
      // Only unread notices are counted, each under exactly the category it carries.
      const countOf = (cid: string) => unread.filter(({ category }) => category === cid).length
      return categoriesFor(call, account, noticeCategories[account], countOf)
    },
    // The account serves as the kind, so work notices and alerts each keep their own arrangement
    // of categories.
    [`POST ${path}/category/${kind}/update/setting`]: call => placeCategories(call, account),
    [`GET ${path}/update/${kind}/readOne`]: mark(true),
    [`GET ${path}/update/${kind}/unreadOne`]: mark(false),
    [`POST ${path}/update/${kind}/readAll`]: call => {
      call.backend.notices.mark(me(call), account, true)
      return centre()
    },
  }
}

/** Notifications of work and of alerts. */
export const noticeRoutes: Routes = {
  ...listRoutes('', 'notify_app'),
  ...listRoutes('/alarm', 'notify_alarm'),
  ...centreRoutes('NOTIFY', 'notify_app'),
  ...centreRoutes('ALARM', 'notify_alarm'),
  'POST /work-notify-support/rest/v1/event/send': () => ({}),
}
