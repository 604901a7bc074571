/*
 * Serves a member's to-dos and the items he started: filtered lists, increments, counts by
 * category and tag, ignoring and restoring, and reminders to a handler. Most handlers take the
 * member's items from the work item store, narrow them down, turn them into records and wrap them
 * with centre; the conversation list gets plain objects instead. Settings and category places live
 * in the member's records, where a save replaces a whole list. The helpers for categories are also
 * used for notices, told apart by kind.
 */
import { iconOf } from '../../company/applications'
import { spaces } from '../../company/people'
import { type Call, isFields } from '../../http/call'
import type { Routes } from '../../http/routes'
import { translatorFor, translatorOf } from '../../pages/language'
import { type CategoryPlace, describeCategories, todoCategories } from '../../work/categories'
import { type WorkItem, documentAddress, done, ignored, open } from '../../work/workItems'
import { tags } from '../../work/tags'
import { titleIn } from '../../work/titles'
import { centre, idsIn, isBetween, pageOf } from './reply'

/**
 * The work item store is asked with the id as text, while records take call.member as it is.
 */
const me = (call: Call) => String(call.member)

const items = (call: Call) => call.backend.workItems.of(me(call))

interface Tagged {
  tagIds?: string[]
}

/**
 * The tags sit inside the JSON text of "more", which must be valid because parse throws otherwise.
 * An item without tagIds has no tags.
 */
const tagsOf = ({ more }: WorkItem): string[] => (JSON.parse(more) as Tagged).tagIds ?? []

/** The fields of the request that narrow a list down. */
function fits(call: Call): (item: WorkItem) => boolean {
  const status = call.text('itemStatus')
  // Mapping three names always yields three arrays, so the "!" below holds even where the request
  // names no filter. An empty array means that the filter does not apply.
  const [first, second, wanted] = ['catid1st', 'catid2nd', 'tagIds'].map(name => idsIn(call, name))
  const keyword = call.text('keyword')
  return item => {
    const { catid1st, catid2nd, catid } = call.backend.workItems.record(item)
    // A second-level filter may name either the item's catid2nd or its catid. The values are
    // compared as text because the request's ids are strings.
    const isListed =
      (!first!.length || first!.includes(String(catid1st))) &&
      (!second!.length || second!.includes(String(catid2nd)) || second!.includes(String(catid)))
    // "unfolded_done" takes everything no longer open, ignored items included; any other status
    // means open ones. All conditions must hold, but of the wanted tags one is enough.
    return (
      (status === 'unfolded_done' ? item.state !== open : item.state === open) &&
      isListed &&
      (!wanted!.length || wanted!.some(tag => tagsOf(item).includes(tag))) &&
      `${item.title} ${item.content}`.includes(keyword) &&
      isBetween(item.createdAt, call.text('createStartTs'), call.text('createEndTs')) &&
      isBetween(item.finishedAt, call.text('finishStartTs'), call.text('finishEndTs'))
    )
  }
}

function query(call: Call) {
  const time = call.text('sortFiled') === 'finishTsLong' ? 'finishedAt' : 'createdAt'
  // Anything but "asc" sorts downwards. With times 10 and 30, direction -1 gives -1 * (10 - 30) =
  // 20, which puts 30 first.
  const direction = call.text('sortType') === 'asc' ? 1 : -1
  const found = items(call)
    .filter(fits(call))
    .sort((one, other) => direction * (one[time] - other[time]))
  // Paging comes after filtering and sorting, so only the items on the page are turned into
  // records for the answer.
  return centre(pageOf(call, found).map(call.backend.workItems.record, call.backend.workItems))
}

/**
 * The empty outcome stands for an item not yet decided; initiated relies on that too, for urge,
 * handler and end time.
 */
const states: Record<WorkItem['outcome'], string> = {
  agree: 'END',
  reject: 'REJECT',
  withdrawn: 'WITHDRAW',
  '': 'IN_PROGRESS',
}

function initiated(call: Call) {
  const { people, workItems, url } = call.backend
  const [first, second] = [idsIn(call, 'catid1st'), idsIn(call, 'catid2nd')]
  // The keyword is sought in the stored title, not the translated one, and the content is not
  // searched. The list keeps the order of startedBy.
  const found = workItems.startedBy(me(call)).filter(item => {
    const { catid1st, catid2nd } = workItems.record(item)
    return (
      (!first.length || first.includes(String(catid1st))) &&
      (!second.length || second.includes(String(catid2nd))) &&
      isBetween(item.createdAt, call.text('initiateStartTs'), call.text('initiateEndTs')) &&
      item.title.includes(call.text('keyword'))
    )
  })
  const t = translatorFor(call)
  const describe = (item: WorkItem) => {
    // While outcome is empty, urge is 1, the handler is named and endTs is 0. Once there is an
    // outcome, urge is 0, no handler is shown and endTs is the finishing time. A handler unknown
    // to people appears by id.
    const { id, title, handler, outcome, createdAt, finishedAt } = item
    return {
      id,
      // clients have no mark for that
      title: outcome === 'withdrawn' ? `${titleIn(title, t)} · ${t('已撤回')}` : titleIn(title, t),
      status: states[outcome],
      urge: Number(!outcome),
      handlerUserName: outcome ? [] : [people.get(handler)?.name ?? handler],
      initiateTs: createdAt,
      endTs: outcome ? finishedAt : 0,
      businessCode: `XH-${createdAt}`,
      tenantName: spaces.find(({ tenant }) => tenant === workItems.tenantOf(item))?.shortName,
      serviceIcon: iconOf(url, String(workItems.record(item).serviceCode)),
      webUrl: documentAddress(url, id),
    }
  }
  return centre(pageOf(call, found).map(describe))
}

const isPlace = (value: unknown): value is CategoryPlace => isFields(value) && typeof value.id === 'string'

/** Keeps the order of a list's categories with the member. */
export function placeCategories(call: Call, kind: string) {
  // Entries without a text id are dropped. A body that is not an array counts as an empty list,
  // which clears the places of this kind.
  const given = Array.isArray(call.content) ? call.content.filter(isPlace) : []
  const { records } = call.backend
  // Replace overwrites the member's places for all kinds, so those of the other kinds must be read
  // first and written back along with the new ones.
  const known = records.list(call.member, 'categoryPlaces').filter(place => place.kind !== kind)
  records.replace(call.member, 'categoryPlaces', [...known, { kind, places: given }])
  return centre()
}

export function categoriesFor(
  call: Call,
  kind: string,
  categories: typeof todoCategories,
  countOf: (cid: string) => number,
) {
  // A member who has never arranged this kind has no entry, and the categories are then described
  // with an empty list of places.
  const places = call.backend.records.list(call.member, 'categoryPlaces').find(place => place.kind === kind)
  return centre(describeCategories(kind, categories, places?.places ?? [], countOf))
}

function increment(call: Call) {
  const since = Number(call.query.ts) || 0
  const limit = Number(call.query.limit) || 1000
  // The limit must cut after the ascending sort, since nextTs is the change time of the last item
  // sent and anything older would be passed over next time. With no changes nextTs stays at since,
  // so the client asks again from the same point.
  const changed = items(call)
    .filter(({ changedAt }) => changedAt > since)
    .sort((one, other) => one.changedAt - other.changedAt)
    .slice(0, limit)
  const data = changed.map(call.backend.workItems.record, call.backend.workItems)
  return centre({ clearAll: false, data, nextTs: changed.at(-1)?.changedAt ?? since })
}

/** The requester's settings of the message centre. The text takes the place of the one before. */
const settings: Routes = {
  'GET /rest/client/setting/user/query/mobile_setting': call =>
    centre({ content: call.backend.records.list(call.member, 'centreSetting')[0]?.content ?? '{}' }),
  'POST /rest/client/setting/user/save/assign/mobileSetting': call => {
    // The fields are stored as one JSON text, which the query hands back unparsed. Whatever is
    // missing from the new fields is gone, as nothing is merged.
    call.backend.records.replace(call.member, 'centreSetting', [{ content: JSON.stringify(call.fields) }])
    return centre()
  },
  'GET /rest/client/setting/mobile/tenant/query': () =>
    centre({ showAgree: true, showReject: true, showIgnore: true, approveAutoNextEffective: true }),
}

/**
 * Takes the states when the routes are built and returns the handler. Skip is applied before
 * limit, so skip 10 without a limit gives the eleventh to the twentieth match.
 */
const list = (state: number[]) => (call: Call) => ({
  list: call.backend.workItems
    .of(me(call))
    .filter(item => state.includes(item.state))
    .slice(Number(call.query.skip) || 0)
    .slice(0, Number(call.query.limit) || 10)
    .map(call.backend.workItems.record, call.backend.workItems),
})

/** What the conversation list shows of them. */
const entry: Routes = {
  'GET /todocenter/rest/v2/client/items/:me/digest': call => {
    // Takes the first open item in the store's order, without sorting here. If none is open,
    // spreading undefined adds nothing and abstractItem is absent from the answer.
    const newest = items(call).find(({ state }) => state === open)
    const abstractItem = newest && call.backend.workItems.record(newest)
    return { ...call.backend.workItems.counts(me(call)), ...(abstractItem && { abstractItem }) }
  },
  'GET /todocenter/rest/v2/client/web/items/list/done': list([done, ignored]),
  'GET /todocenter/rest/v2/client/web/items/list/todo': list([open]),
  'GET /todocenter/user/todo/items': () => ({ result: [] }),
  'POST /todocenter/user/todo/read/latest': () => ({}),
  'POST /todocenter/rest/user/todo/item/mackAsIgnored': call => {
    call.backend.workItems.ignoreAll(me(call))
    return {}
  },
  'GET /todocenter/rest/user/todo/types/i18n': () => ({ result: [] }),
}

/** To-dos, and what the member started himself. */
export const todoRoutes: Routes = {
  ...entry,
  ...settings,
  'POST /client/mobile/todo/items/PC/query': query,
  'GET /client/mobile/todo/items/PC/incremental': increment,
  'GET /client/mobile/todo/items/read': call => {
    call.backend.workItems.read(call.text('primaryId'), me(call))
    return centre()
  },
  'POST /client/mobile/todo/items/ignored': call => {
    // Ids may come as a list or as text with commas, and each is ignored on its own in the name of
    // the requester.
    for (const id of idsIn(call, 'primaryIds')) call.backend.workItems.ignore(id, me(call))
    return centre()
  },
  'POST /client/mobile/todo/items/ignored/all': call => {
    call.backend.workItems.ignoreAll(me(call))
    return centre()
  },
  'POST /client/mobile/todo/items/ignored/cancel': call => {
    for (const id of idsIn(call, 'primaryId')) call.backend.workItems.restore(id, me(call))
    return centre()
  },
  'GET /client/mobile/todo/category/PC/queryAll': call => {
    // The numbers beside the categories count only open items, so deciding or ignoring one lowers
    // them.
    const waiting = items(call).filter(({ state }) => state === open)
    const countOf = (cid: string) => waiting.filter(({ category }) => category === cid).length
    return categoriesFor(call, 'todo', todoCategories, countOf)
  },
  'POST /client/mobile/todo/category/update/setting': call => placeCategories(call, 'todo'),
  'POST /client/todo/items/PC/approval/autoNext/cache': () => centre(),
  'POST /client/mobile/todo/items/service/icon': call =>
    centre(
      Object.fromEntries(
        Object.keys(call.fields).map(tenant => [
          tenant,
          {
            serviceIcon: Object.fromEntries(
              call.texts(tenant).map(code => [code, { serviceIcon: iconOf(call.backend.url, code) }]),
            ),
          },
        ]),
      ),
    ),
  'GET /rest/tagInfo/list': call => {
    const waiting = items(call).filter(({ state }) => state === open)
    // An item with several tags counts once under each of them, so the counts may add up to more
    // than the number of open items.
    const countOf = (id: string) => waiting.filter(item => tagsOf(item).includes(id)).length
    const t = translatorFor(call)
    return centre(tags.map(tag => ({ ...tag, tagName: t(tag.tagName), enable: 1, count: countOf(tag.id) })))
  },
  'GET /rest/docCheckResult/:id': call => {
    const item = call.backend.workItems.get(call.text('id'))
    // The amount check warns with 1 if the item carries the tag "-1"; an unknown item gives 0, not
    // an error. The attachment check has a fixed 0.
    const hasWarning = Number(item !== undefined && tagsOf(item).includes('-1'))
    const t = translatorFor(call)
    return centre([
      { id: '1', name: t('金额校验'), resultDesc: t('金额超出部门预算 12%'), hasWarning },
      { id: '2', name: t('附件校验'), resultDesc: t('附件齐全'), hasWarning: 0 },
    ])
  },
  'GET /rest/client/web/query/items/folded': call =>
    centre(
      items(call)
        .map(call.backend.workItems.record, call.backend.workItems)
        .filter(({ groupId }) => groupId && groupId === call.text('groupId')),
    ),
  'GET /rest/client/web/tenant/plan/list/:kind': call =>
    centre({
      tenantList: [
        {
          _id: 'travel',
          id: 'travel',
          name: translatorFor(call)('出差'),
          content: '{"catid2nd":["travel"]}',
        },
      ],
      personList: [],
    }),

  'GET /client/mobile/initiate/category/PC/queryAll': call => {
    // Unlike the to-do categories, these count every item the member started, whatever its state.
    const started = call.backend.workItems.startedBy(me(call))
    const countOf = (cid: string) => started.filter(({ category }) => category === cid).length
    return categoriesFor(call, 'initiate', todoCategories, countOf)
  },
  'POST /client/mobile/initiate/PC/list': initiated,
  'POST /v5/initiate/push/urgeByBusiness': call => {
    const { workItems, notices, people, records } = call.backend
    const item = workItems.get(call.text('id'))
    // An unknown id fails the first comparison, as undefined is not the member's id, so one check
    // covers missing items, those started by others and those no longer open. Past this line the
    // item surely exists.
    if (item?.starter !== me(call) || item.state !== open)
      return { flag: 1, success: false, message: '该单据已处理，无需催办' }
    // The notice is read by the handler, so its title is put into his language, not the
    // requester's.
    const t = translatorOf(records, Number(item.handler))
    notices.add({
      account: 'notify_app',
      member: item.handler,
      category: 'approvalResult',
      title: t('{name}催办：{title}', {
        name: people.get(item.starter)?.name ?? '',
        title: titleIn(item.title, t),
      }),
      content: call.text('content'),
    })
    return { flag: 0, success: true }
  },
}
