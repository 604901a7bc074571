/*
 * Holds the state of an organisation page: the current level, the path that leads to it, and paged
 * lists of its departments, people and agents. A route starts it through `init`; after that
 * `goToDept` and `goToHeadDept` move between levels, and `enter` loads the lists again. The lists
 * read `deptId` and `space` at the moment they ask, so both must be set before a restart. Flags
 * and member numbers come in separate requests, whose answers are dropped once a newer visit has
 * begun. It has to be called during the setup of a component inside a router view, because it uses
 * the current route and its update guard.
 */
import { computed, ref, shallowRef, watchEffect } from 'vue'
import { type RouteLocationNormalizedLoaded, onBeforeRouteUpdate, useRoute } from 'vue-router'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import type { AgentPage, Colleague, ColleaguePage, Department, DepartmentPage } from '#http/contactRecords'
import type { Id } from '#http/requestParts'
import { Toast } from '#web/base'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { shownPlace } from '../place'
import { askTenantFlags, knownTenantFlags, noFlags } from './tenantFlags'

export interface PathEntry {
  deptId: Id
  deptName: string
}

/** The level above the departments, and what the service calls it. */
const top = 0
/**
 * Requests and breadcrumbs use this id for the top, while `deptId` and the path use `top`. `isTop`
 * accepts both.
 */
const serviceTop = 666_666
/** Gathers who belongs to no department. */
export const virtualOrg = 'virtualOrg'
export const virtualName = '未分配部门'

const departmentsAtOnce = 30
const peopleAtOnce = 28

/**
 * Ids from the route are strings and those from the service may be numbers, so '11' and 11 have to
 * be equal.
 */
const isSame = (one: Id, other: Id) => String(one) === String(other)
const isTop = (id: Id) => isSame(id, top) || isSame(id, serviceTop)

const { contacts } = serviceApi

/** One organisation, level by level. Every answer belongs to the visit of a level that asked for it. */
export function useOrgTree() {
  const space = ref({ qzId: '', tenantId: '', qzName: '', isOther: false })
  const deptId = ref<Id>(top)
  // Runs at once and after each change of level. The top is told to the others as an empty id.
  watchEffect(() => void (shownPlace.deptId = isTop(deptId.value) ? '' : deptId.value))
  const headDeptName = shallowRef<PathEntry[]>([])
  const flags = shallowRef(noFlags)
  const orgNumObj = shallowRef<Record<string, number>>({})
  // Each `begin()` returns a check that holds until the next `begin()` of the same guard. There
  // are three because they end at different times: moving to another level must drop the counts of
  // the old one, but not the flags of the tenant, which are still wanted.
  const starts = newestRequest()
  const asking = newestRequest()
  const visits = newestRequest()
  let visit = visits.begin()
  const isStarting = ref(true)
  // Stays true until a page of departments has arrived, so that a reload after a failure still
  // asks for the breadcrumbs.
  let wantsPath = false
  // The name that was clicked, for a path that has to do without breadcrumbs.
  let deptName = ''

  const isInDepartment = () => !isTop(deptId.value) && deptId.value !== virtualOrg
  const scope = () => ({ tenantId: space.value.tenantId })

  const org = usePagedList<DepartmentPage, Department>({
    event: '组织架构',
    ask: pageNum =>
      contacts.getDeptList({
        ...scope(),
        parentId: isTop(deptId.value) ? serviceTop : deptId.value,
        pageNum,
        pageSize: departmentsAtOnce,
        breadcrumbs: Number(wantsPath && pageNum === 1),
      }),
    read: reply => reply?.content ?? [],
    keyOf: department => department.deptId,
    isMore: (reply, held) => (reply?.total ?? 0) > held,
    took(reply) {
      // Flags are still unknown here when their request failed, so the arrival of departments is
      // the occasion to try again.
      if (!knownTenantFlags(space.value.tenantId)) void askFlags()
      if (wantsPath) extendPath(reply?.breadCrumbs ?? [])
      wantsPath = false
      // Counts the departments of this page only; the numbers of earlier pages are kept.
      void count(reply?.content ?? [])
    },
  })

  const people = usePagedList<ColleaguePage, Colleague>({
    event: '部门成员',
    // Asks for the same people at the top and in the virtual department: those without a
    // department. That is why opening the virtual one needs no new request.
    ask(pageNum) {
      const query = { ...scope(), pageNum, pageSize: peopleAtOnce }
      if (isInDepartment()) return contacts.getUserList({ ...query, deptId: deptId.value })
      return contacts.getunAllocationDept(query)
    },
    read: reply => reply?.contactsUserInfoList ?? [],
    // `||` rather than `??`, so that an empty `vltUserId` gives way to `memberId` as well.
    keyOf: person => person.vltUserId || person.memberId,
    isMore: (reply, held) => (reply?.total ?? 0) > held,
  })

  const aiAgent = usePagedList<AgentPage, Colleague>({
    event: '部门智能体',
    ask(pageNum) {
      const query = { ...scope(), pageNum, pageSize: peopleAtOnce }
      if (isInDepartment()) return contacts.getDeptAgent({ ...query, deptId: deptId.value })
      return contacts.getUnAllocationDeptAgent(query)
    },
    read: reply => reply?.dataList ?? [],
    keyOf: agent => agent.vltUserId,
    // Agents are shown from their first page only, which is at most 28.
    isMore: () => false,
  })

  /** Appends what the path does not hold yet. */
  function extendPath(given: PathEntry[]) {
    // Without breadcrumbs the current level stands for itself, under the clicked name or that of
    // the organisation. With 666666, 1 and 11 given and 0 and 1 held, 666666 becomes 0 and only 11
    // is appended.
    const entries = given.length
      ? given.map(entry => ({
          deptId: isTop(entry.deptId) ? top : entry.deptId,
          deptName: entry.deptName,
        }))
      : [{ deptId: deptId.value, deptName: deptName || space.value.qzName }]
    const held = headDeptName.value
    const fresh = entries.filter(entry => !held.some(known => isSame(known.deptId, entry.deptId)))
    headDeptName.value = [...held, ...fresh]
  }

  async function count(departments: readonly Department[]) {
    if (!flags.value.showOrgNumber || !departments.length) return
    // Takes the check of the current visit instead of beginning a new one, since several pages of
    // one level may be counted at the same time and all their answers are wanted.
    const isWanted = visit
    const deptIds = departments.map(department => department.deptId).join(',')
    const reply = await contacts.countByDeptIds({ ...scope(), deptIds })
    if (!isWanted()) return
    if (isError(reply)) return void Toast(reply.response.message)
    // A new object, because a shallow ref notices only its replacement. Pages add up in it.
    orgNumObj.value = { ...orgNumObj.value, ...reply }
  }

  /** Empties the sections and fills them for the current level. */
  function enter(asksPath = false) {
    // The order matters: the new visit turns away counts still on their way, and `wantsPath` must
    // be set before `restart`, whose request reads it.
    visit = visits.begin()
    wantsPath = asksPath
    // The virtual department has no departments below it, and its id means nothing to
    // `getDeptList`.
    if (deptId.value === virtualOrg) org.clear()
    else org.restart()
    people.restart()
    aiAgent.restart()
  }

  async function askFlags() {
    const isWanted = asking.begin()
    const found = await askTenantFlags(space.value.tenantId)
    if (!found || !isWanted()) return
    // If numbers were shown before, each page was counted as it came. If not, the departments
    // already there have to be counted now; `count` returns at once when the numbers are still
    // off.
    const isCounted = flags.value.showOrgNumber
    flags.value = found
    if (!isCounted) void count(org.data.value)
  }

  async function init({ query, params }: Pick<RouteLocationNormalizedLoaded, 'query' | 'params'>) {
    const text = (name: string) => String(query[name] ?? '')
    // Replaces the space and everything that hangs on it before the first wait, so that nothing of
    // the previous organisation stays visible meanwhile.
    space.value = {
      qzId: text('qzId') || String(params.qzId ?? ''),
      tenantId: text('tenantId'),
      qzName: text('qzName'),
      isOther: query.from === 'otherTenant',
    }
    const begin = text('deptId')
    deptId.value = begin || top
    deptName = ''
    const isPlaced = begin && begin !== virtualOrg
    // Below the top the way is unknown, so the path stays empty until breadcrumbs arrive.
    // Otherwise it can begin with the organisation itself.
    headDeptName.value = isPlaced ? [] : [{ deptId: top, deptName: space.value.qzName }]
    if (begin === virtualOrg) headDeptName.value.push({ deptId: virtualOrg, deptName: lang(virtualName) })
    orgNumObj.value = {}
    for (const section of [org, people, aiAgent]) section.clear()
    visit = visits.begin()
    const isWanted = starts.begin()
    const known = knownTenantFlags(space.value.tenantId)
    // Flags from an earlier visit apply at once and are refreshed in the background; only a tenant
    // without them makes the lists wait.
    flags.value = known ?? noFlags
    isStarting.value = true
    const answer = askFlags()
    // names and order would change under the eyes of a first visitor
    if (!known) await answer
    // Another route may have come during the wait. Its own `init` then loads the lists and ends
    // `isStarting`.
    if (!isWanted()) return
    isStarting.value = false
    enter(Boolean(isPlaced))
  }

  void init(useRoute())
  // The guard returns nothing, so the navigation does not wait for the answers.
  onBeforeRouteUpdate(to => void init(to))

  /** `isOwn`: the service knows the whole way to the user's own departments. */
  function goToDept(id: Id, name: string, isOwn: boolean) {
    // A level that the path holds is reached through `goToHeadDept`, so a second click adds
    // nothing.
    if (headDeptName.value.some(entry => isSame(entry.deptId, id))) return
    const isVirtual = id === virtualOrg
    deptId.value = id
    deptName = name
    // For an own department the path waits for the breadcrumbs, which may bring levels in between
    // that were skipped. Appending it here would put those levels behind it.
    if (!isOwn || isVirtual) headDeptName.value = [...headDeptName.value, { deptId: id, deptName: name }]
    // who belongs to no department is there already
    if (isVirtual) org.clear()
    else enter(isOwn)
  }

  function goToHeadDept(id: Id) {
    // From the path 0, 1, 11 the id 1 is at place 1, and `slice(0, 2)` leaves 0 and 1. An id
    // outside the path changes nothing.
    const place = headDeptName.value.findIndex(entry => isSame(entry.deptId, id))
    if (place < 0) return
    deptId.value = headDeptName.value[place]!.deptId
    headDeptName.value = headDeptName.value.slice(0, place + 1)
    enter()
  }

  const isAtTop = computed(() => isTop(deptId.value))
  const isBusy = computed(() => org.isLoading.value || people.isLoading.value || aiAgent.isLoading.value)
  const hasPeople = computed(() => people.data.value.length + aiAgent.data.value.length > 0)
  const hasDepartments = computed(() => org.data.value.length > 0)

  return {
    space,
    deptId,
    headDeptName,
    flags,
    orgNumObj,
    org,
    people,
    aiAgent,
    principals: computed(() =>
      isInDepartment() ? people.data.value.filter(({ isPrincipal }) => Number(isPrincipal) === 1) : [],
    ),
    members: computed(() =>
      isInDepartment()
        ? people.data.value.filter(({ isPrincipal }) => Number(isPrincipal) === 0)
        : people.data.value,
    ),
    /** A last department for whoever has none. */
    hasVirtualOrg: computed(
      () => isAtTop.value && !people.isLoading.value && !aiAgent.isLoading.value && hasPeople.value,
    ),
    /** At the top they stand in the virtual department, unless there is no other. */
    arePeopleShown: computed(
      () => !isAtTop.value || (!org.isLoading.value && !org.hasFailed.value && !hasDepartments.value),
    ),
    hasDepartments,
    isEmpty: computed(() => !hasDepartments.value && !hasPeople.value),
    isLoading: computed(() => isStarting.value || isBusy.value),
    hasFailed: computed(() => org.hasFailed.value || people.hasFailed.value),
    // Keeps the wish for a path that a failed request could not fulfil; `enter()` alone would
    // forget it.
    reload: () => enter(wantsPath),
    goToDept,
    goToHeadDept,
  }
}
