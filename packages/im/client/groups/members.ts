import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { Callbacks, KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'
import type { GroupMember, GroupRecords } from './records'

const PAGE_SIZE = 1000
const MOST_PAGES = 10

interface ChangedAdministrators {
  /** The group's id. */
  to: string
  adminIds?: string[]
}

export function groupMembers(chat: KWIMChat, { withId }: GroupRecords) {
  const { http, own, withToken } = imService(chat)
  const { logger } = chat.surroundings

  async function fetchMemberPage(mucId: string, page: number): Promise<GroupMember[]> {
    const query = withToken({ mucId, page, size: PAGE_SIZE })
    try {
      return (await http.get<GroupMember[] | undefined>(own`room/members/page`, query)) || []
    } catch (err) {
      logger.error({ message: '分页获取群成员失败', extra: { err } })
      return []
    }
  }

  async function fetchMembers(mucId: string) {
    const members: GroupMember[] = []
    for (let page = 1; page <= MOST_PAGES; page++) {
      const read = await fetchMemberPage(mucId, page)
      members.push(...recordsIn(read).map(withId))
      if (read.length < PAGE_SIZE) break
    }
    if (members.length) {
      logger.info({ message: '分批获取群成员完成', extra: { id: mucId, count: members.length } })
    }
    return members
  }

  /** These requests want the token as a header of its own, too. */
  function changeOf(to: string, path: string, body: object) {
    const { params } = withToken()
    return http.post(path, body, { params, headers: { token: params.token } }).then(() => ({ id: to }))
  }

  function changeAdministrators(kind: 'assignment' | 'cancel') {
    const change = operation(
      ({ to, adminIds = [] }: ChangedAdministrators) =>
        to && changeOf(to, own`rooms/${to}/administrator/${kind}`, { adminIds }),
    )
    return ({ error, ...options }: Parameters<typeof change>[0]) =>
      change({ ...options, error: () => error?.() })
  }

  const readMembers = operation((group: { id?: string }) => group.id && fetchMembers(group.id))

  return {
    /** Never fails for a group: `success` gets the members that could be read. */
    getGroupMembers({ id, to, success, error }: { id?: string; to?: string } & Callbacks<GroupMember[]>) {
      const group = id || to
      if (!group || isStringAndNotEmpty(group)) readMembers({ id: group, success, error })
    },
    /** The user's own name in a group. */
    modifyGroupNickName: operation(
      ({ to, nickName = '', isOwner }: { to: string; nickName?: string; isOwner?: boolean }) => {
        if (!to) return
        const path = isOwner ? own`room/${to}/owner/nickname` : own`room/${to}/nickname`
        return changeOf(to, path, { nickname: nickName })
      },
    ),
    assignmentAdministrator: changeAdministrators('assignment'),
    cancelAdministrator: changeAdministrators('cancel'),
  }
}
