import { computed, shallowRef } from 'vue'
import { lang } from '#common/language'
import { ServiceError, serviceApi } from '#http'
import type { GroupStaff } from '#http/contactRecords'
import { KWIMCache } from '#im/cache'
import type { IMGroupMember } from '#im/cache/groups/groupMember'
import { useAnswer } from '#web/shared/useAnswer'
import { usePagedList } from '#web/shared/paging/usePagedList'
import type { GroupKind } from './kinds'

/** Somebody in a group. */
export interface MemberRow {
  id: string
  vltUserId?: string
  photo?: string
  name?: string
  role: 'owner' | 'admin' | ''
  agent: boolean
}

const isAgentKind = (isDigitalStaff: unknown) => [1, 2].includes(Number(isDigitalStaff))
const isManager = ({ role }: MemberRow) => role !== ''

const staffAtOnce = 30
const roles: Record<number, MemberRow['role']> = { 2: 'owner', 3: 'admin' }

const rowOfStaff = (staff: GroupStaff): MemberRow => ({
  id: String(staff.memberId),
  vltUserId: staff.vltUserId,
  photo: staff.avatar,
  name: staff.userName,
  role: roles[staff.status] ?? '',
  agent: isAgentKind(staff.isDigitalStaff),
})

/** The service lists the members of a company's group, its owner and administrators on the first page. */
function useStaff(id: string) {
  const admins = shallowRef<MemberRow[]>([])
  let isFirst = true
  const list = usePagedList<GroupStaff[], GroupStaff>({
    event: '内部群成员',
    async ask(pageNum) {
      const group = await KWIMCache.getGroupManager().getById(id)
      return serviceApi.contacts.getStaffList({
        groupId: group?.getGid() ?? '',
        pageNum,
        pageSize: staffAtOnce,
      })
    },
    read: staff => staff ?? [],
    keyOf: ({ memberId, vltUserId }) => memberId || vltUserId || '',
    isMore: staff => staff.length >= staffAtOnce,
    took(staff) {
      if (isFirst) admins.value = (staff ?? []).map(rowOfStaff).filter(isManager)
      isFirst = false
    },
  })
  list.restart()
  return {
    admins,
    members: computed(() => list.data.value.filter(({ status }) => status === 1).map(rowOfStaff)),
    isLoading: computed(() => list.isLoading.value && !list.data.value.length),
    hasFailed: list.hasFailed,
    load: list.retry,
    more: list,
  }
}

const rowOfMember = ({ affiliation, roster, id }: IMGroupMember, showsAgents: boolean): MemberRow => ({
  id: roster?.id ?? id,
  photo: roster?.photo,
  name: roster?.name,
  role: affiliation === 'owner' || affiliation === 'admin' ? affiliation : '',
  agent: showsAgents && isAgentKind(roster?.isDigitalStaff),
})

/** Everybody in a group, as the messaging service knows them. Its robots are in neither list. */
function useCachedMembers(id: string, showsAgents: boolean) {
  const people = shallowRef<MemberRow[]>([])
  const failure = () => new ServiceError({ code: 'ERR_MEMBERS', message: lang('获取群成员失败') })
  const answer = useAnswer({
    ask: () =>
      new Promise<IMGroupMember[] | ServiceError>(done => {
        KWIMCache.getGroupManager().getGroupMembers({
          id,
          success: ({ array }) => done([...array]),
          error: () => done(failure()),
        })
      }),
    take(members) {
      people.value = members
        .filter(({ affiliation }) => ['owner', 'admin', 'member'].includes(affiliation))
        .map(member => rowOfMember(member, showsAgents))
    },
  })
  answer.load()
  return {
    admins: computed(() => people.value.filter(isManager)),
    members: computed(() => people.value.filter(person => !isManager(person))),
    isLoading: answer.isLoading,
    hasFailed: answer.hasFailed,
    load: answer.load,
    more: undefined,
  }
}

export const useGroupMembers = (kind: GroupKind, id: string) =>
  kind === 'team' ? useStaff(id) : useCachedMembers(id, kind === 'group')
