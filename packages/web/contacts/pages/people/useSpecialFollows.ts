/*
 * Keeps the list of people whom the user follows specially, and ends or adds follows. The list is
 * read on creation, after each successful change, and when the ids in the roster cache differ from
 * those shown. Both ways of changing it end in `refresh` or, when the service reports an error, in
 * `fail`. Because it watches the cache, it belongs in the setup of a component.
 */
import { shallowRef, watch } from 'vue'
import type { MemberPickerResult } from '#common/hostedPages'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { type ServiceError, isError, serviceApi } from '#http'
import type { Id, PersonEntry } from '#http/requestParts'
import { isUnanswered } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import { Toast, follow } from '#web/base'
import { refreshFollowedMembers } from '#web/shared/followedMembers'
import { normalizeSelectedMembers } from '#web/shared/forwarding/targets'
import { useAnswer } from '#web/shared/useAnswer'

const pageSize = 100
const mostPicked = 50

type Follow = PersonEntry & { isAssistant?: unknown }

/** Whom one follows already comes back from the picker marked. */
const pickedAlready = ({ memberId, vltUserId, avatar, userName, isAssistant }: Follow) => ({
  vltUserId,
  avatar,
  member_id: memberId,
  isRequired: true,
  name: userName,
  userName,
  type: 'chat',
  isAssistant,
})

/**
 * Leaves out those whom `pickedAlready` marked. An id such as '7' becomes 7; where `member_id` is
 * missing or not a number, `Number` gives `NaN` and `id` is taken.
 */
const newlyPicked = (result: MemberPickerResult) =>
  normalizeSelectedMembers(result)
    .filter(({ isRequired }) => !isRequired)
    .map(({ member_id: memberId, id }) => Number(memberId) || id)

/** The people whom the user follows specially. */
export function useSpecialFollows() {
  const { contacts } = serviceApi
  const focusList = shallowRef<Follow[]>([])

  /** The picker must know them all. */
  async function readAll() {
    // Keyed by member, so that someone who moves to a later page between two requests is held
    // once.
    const follows = new Map<unknown, Follow>()
    for (let pageNum = 1; ; pageNum++) {
      const reply = await contacts.getSpecialFollowList({ pageNum, pageSize })
      // One failed page fails the whole reading: a part of the list would look complete to the
      // picker.
      if (isError(reply)) return reply
      const page = reply?.dataList ?? []
      const before = follows.size
      for (const person of page) follows.set(person.memberId, person)
      // A page that is not full is the last: 250 people take three requests, and 200 take three as
      // well, the third being empty. A page without anyone new also ends the loop, which would
      // otherwise run for ever if the service repeated a full page.
      if (page.length < pageSize || follows.size === before) return [...follows.values()]
    }
  }

  const { isLoading, hasFailed, load } = useAnswer({
    ask: readAll,
    take: follows => void (focusList.value = follows),
  })
  load()

  /** A name card changes them, too. */
  const { follows } = KWIMCache.getRosterManager()
  watch(
    () => follow(follows).keys(),
    ids => {
      // The cache may change because of a `cancel` made here, when the list is right already.
      // Comparing sorted copies as strings avoids another request then, whatever the order and
      // type of the ids.
      const shown = focusList.value.map(({ memberId }) => String(memberId))
      if (String(shown.toSorted()) !== String(ids.toSorted())) load()
    },
  )

  /** The stars beside names elsewhere follow the list. */
  function refresh() {
    load()
    void refreshFollowedMembers()
  }

  function fail(reply: ServiceError) {
    Toast(reply.response.message)
    // it may have been done nevertheless
    if (isUnanswered(reply)) refresh()
  }

  /** The service turns a follow on and off with one request: a second one would bring it back. */
  const asked = new Set<string>()
  async function cancel(id: Id) {
    const memberId = String(id)
    if (asked.has(memberId)) return
    asked.add(memberId)
    const reply = await contacts.interestOrCancel({ memberId })
    // Freed before the error is looked at, so that a failed attempt can be repeated.
    asked.delete(memberId)
    if (isError(reply)) return fail(reply)
    // Takes the person out without waiting for the new list, which may be late or fail.
    focusList.value = focusList.value.filter(person => String(person.memberId) !== memberId)
    refresh()
  }

  async function followPicked(result: MemberPickerResult) {
    const reply = await contacts.batchAddSpecialFocus({ memberIds: newlyPicked(result).join(',') })
    if (isError(reply)) return fail(reply)
    refresh()
  }

  // `focusList` is read when the picker opens, so those whom it marks are the ones shown at that
  // moment.
  const add = () =>
    void pageActions
      .openWebDialog({
        resourceType: 'selectMembers',
        meta: {
          isRecentChatOnlyMember: true,
          isDeleteFileTransferAssistant: true,
          crossTenant: 1,
          tabKeys: ['recentChat', 'deptMember', 'member', 'groupMember'],
          maxSelectCount: mostPicked,
          headTitle: lang('选择成员'),
          haveSelected: { members: focusList.value.map(pickedAlready) },
          onConfirm: result => void followPicked(result),
        },
      })
      .catch(() => {})

  return { focusList, isLoading, hasFailed, load, cancel, add }
}
