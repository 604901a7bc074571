/*
 * Finds out what became of applications to groups and spaces and writes it into `pending` of the
 * cached to-dos. The functions that take a to-do's id put it into one of three queues, which pass
 * what has gathered to a handler from `setHandler`. Answers come back through `sysPending`, which
 * searches the whole cache and not just the to-dos that were asked about. Nothing is queued while
 * its handler is absent, so handlers must be set before the lookups start.
 */
import type { Clock } from '#common/clock'
import { type Fields, numberIn, textOf } from '#common/json'
import { LookupQueue } from '#im/client/requests/lookupQueue'
import { KWIMCache } from '../cache'
import type { IMTodo } from './todo'

interface Answered<Result> {
  success: (result: Result) => void
}

interface GroupApplication {
  gid: string | number
  memberId: string | number
}

interface GroupExpansion {
  gid: string
  fromId: string
}

type KeysByGroup = Record<string, string[]>

/** What the to-do centre looks up for the cache. */
export interface TodoHandlers {
  joinGroup: (
    query: { gidMemberIdDTOList: GroupApplication[] } & Answered<(GroupApplication & { pending: number })[]>,
  ) => void
  groupApplyExpand: (query: {
    apply_ids: GroupExpansion[]
    businessKeys: KeysByGroup
    success: (results: { gid: string; fromId?: string; status: number }[], businessKeys: KeysByGroup) => void
  }) => void
  joinSpace: (
    query: { token?: string; sign?: string; id: string } & Answered<Record<string, { pending: number }>>,
  ) => void
}

/** Which to-dos an answer is about. */
export interface PendingQuery {
  gid?: string | number
  memberId?: string | number
  applyId?: string | number
  businessKey?: string
  /** Means the first to-do that it fits. */
  businessKeyReg?: RegExp
}

/** Some services write ids as numbers. Nothing equals nothing. */
const isSame = (one: unknown, other: unknown) => textOf(one) !== '' && textOf(one) === textOf(other)

/**
 * `businessData` is undefined until an update brings it, and the empty default lets its fields be
 * read regardless.
 */
const dataOf = ({ businessData = {} }: IMTodo): Fields => businessData

/**
 * A group application must fit in both group and member, whereas an `applyId` or a `businessKey`
 * is enough alone. Fields left out of the query match nothing, since `isSame` rejects empty text.
 */
function isAbout(todo: IMTodo, { gid, memberId, applyId, businessKey }: PendingQuery): boolean {
  const data = dataOf(todo)
  return (
    (isSame(gid, data.groupId) && isSame(memberId, data.memberId)) ||
    isSame(applyId, data.applyId) ||
    isSame(businessKey, todo.businessKey)
  )
}

/** What became of applications to groups and spaces. To-dos that arrive together are looked up together. */
export function applicationStates(clock: Clock) {
  const handler: Partial<TodoHandlers> = {}
  const todos = () => KWIMCache.getTodoManager()

  const queue = (pause: number, ask: (waiting: IMTodo[]) => void) =>
    new LookupQueue<IMTodo>({
      clock,
      pause,
      limit: Infinity,
      send: waiting => ask([...waiting.values()]),
    })

  const groupApplications = queue(0, waiting =>
    handler.joinGroup?.({
      gidMemberIdDTOList: waiting.map(dataOf).map(({ groupId, memberId }) => ({
        gid: textOf(groupId),
        memberId: textOf(memberId),
      })),
      // Without `pending`, the rest of an answer is the group and member by which `sysPending`
      // finds the to-do.
      success(answers) {
        for (const { pending, ...application } of answers) sysPending(application, pending)
      },
    }),
  )

  const groupExpansions = queue(300, waiting => {
    // Results name a group and perhaps a sender, but no `businessKey`, so the keys are gathered by
    // group to find the to-dos again.
    const keys = new Map<string, string[]>()
    const expansions = waiting.map(todo => {
      const { groupId, fromId } = dataOf(todo)
      const gid = textOf(groupId)
      keys.set(gid, [...(keys.get(gid) ?? []), todo.businessKey ?? ''])
      return { gid, fromId: textOf(fromId) }
    })
    handler.groupApplyExpand?.({
      apply_ids: expansions,
      businessKeys: Object.fromEntries(keys),
      success(results, businessKeys) {
        for (const { gid, fromId, status } of results) {
          // With the keys "x_5" and "x_6" for a group, a result with `fromId` "5" reaches only
          // "x_5"; one without `fromId` reaches both.
          const own = (businessKeys[gid] ?? []).filter(key => !fromId || key.includes(fromId))
          for (const businessKey of own) sysPending({ businessKey }, status)
        }
      },
    })
  })

  const spaceApplications = queue(300, waiting =>
    handler.joinSpace?.({
      token: KWIMCache.getZeqToken(),
      sign: KWIMCache.getZeqSign(),
      id: waiting.map(todo => textOf(dataOf(todo).applyId)).join(','),
      // All ids went out in one string joined by commas, and the answer is an object with the
      // `applyId` as key.
      success(answers) {
        for (const [applyId, { pending }] of Object.entries(answers)) sysPending({ applyId }, pending)
      },
    }),
  )

  /** Notes what became of an application. What is known already stays. */
  function sysPending({ businessKeyReg, ...query }: PendingQuery, value: unknown): void {
    // Dropped after its first match, so one call marks a single to-do by pattern. A to-do whose
    // `pending` is already set is passed over before the test and does not use the pattern up.
    let pattern = businessKeyReg
    const isFirst = ({ businessKey }: IMTodo) => {
      if (!businessKey || !pattern?.test(businessKey)) return false
      pattern = undefined
      return true
    }
    for (const todo of todos().getAll()) {
      if (todo.pending || !(isAbout(todo, query) || isFirst(todo))) continue
      // A value that is no number becomes 0, which still counts as unknown, so a later answer can
      // replace it.
      todo.pending = numberIn(value) ?? 0
      KWIMCache.changed(todo)
    }
  }

  function getJoinGroupPending(id: string): void {
    const todo = todos().get(id)
    // The handler is checked here and again on sending, because `removeHandlers` may run in
    // between.
    if (handler.joinGroup && todo?.businessKey && todo.businessData) {
      groupApplications.add(todo.businessKey, todo)
    }
  }

  function getGroupApplyExpandPending(id: string): void {
    const todo = todos().get(id)
    if (handler.groupApplyExpand && todo && textOf(dataOf(todo).groupId)) groupExpansions.add(id, todo)
  }

  function getJoinSpacePending(id: string): void {
    const todo = todos().get(id)
    const applyId = todo && textOf(dataOf(todo).applyId)
    if (handler.joinSpace && applyId) spaceApplications.add(applyId, todo)
  }

  return {
    handler,

    /** Handlers that are there already stay. */
    setHandler(handlers: Partial<TodoHandlers>): void {
      // Values that are no functions are left out, so an undefined entry cannot overwrite a
      // working handler. A function under a known name replaces the former one.
      const given = Object.entries(handlers).filter(([, handle]) => typeof handle === 'function')
      Object.assign(handler, Object.fromEntries(given))
    },

    /** The to-do centre was left. */
    removeHandlers(): void {
      // The object is emptied in place, because the queues and the returned `handler` all refer to
      // it.
      for (const name of Object.keys(handler)) delete handler[name as keyof TodoHandlers]
      for (const waiting of [groupApplications, groupExpansions, spaceApplications]) waiting.clear()
    },

    sysPending,
    getJoinGroupPending,
    getGroupApplyExpandPending,
    getJoinSpacePending,

    /** Looks up what became of an application, unless that is known. */
    updatePendingCache(id: string): void {
      // An id that is not cached gives an empty `businessKey`, which fits neither prefix.
      // Applications to spaces are not looked up from here, but through `getJoinSpacePending`.
      const { pending, businessKey = '' } = todos().get(id) ?? {}
      if (pending) return
      if (businessKey.startsWith('joinGroup')) getJoinGroupPending(id)
      if (businessKey.startsWith('groupApplyExpand')) getGroupApplyExpandPending(id)
    },
  }
}
