/*
 * Ties the lookup of one person to the ways out of the card. The start place is looked up at once,
 * and a click on a row goes through a table of actions that look up somebody else, open a list or
 * leave for a department. The list lies over the card as long as userQueryInfo is set, while
 * place, shared with the lookup, stays the source of who is shown.
 */
import { computed, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { NameCardOptions } from '#common/actions/contacts'
import { $eventbus } from '#common/eventbus'
import { assistantIdOf } from '#common/ids'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http'
import { KWIMCache } from '#im/cache'
import { Toast, follow } from '#web/base'
import { isChatRestricted } from '#web/shared/forwarding/executiveMode'
import { recordIn } from './informationLines'
import { type ListOwner, type Member, type Person, isAgentMember } from './member'
import { useMember } from './useMember'

const ownPage =
  '/rzk-node/platform/personalinfonew?domainKey=hrcloud-staff-mgr&serviceCode=hred-myinfo-new&locale='

/**
 * Takes the authorisation along, so that backAction can look the same person up with it again.
 */
const ownerOf = (member: Member): ListOwner => ({
  member_id: member.id,
  vltUserId: member.vltUserId,
  tenantId: member.tenantId,
  digitalCode: member.digitalStaffInfo?.digitalCode,
  preUnauthorized: member.unauthorized,
  isAgent: isAgentMember(member),
})

/** Whom a card shows, and where it leads: to others, to their department, to a chat. */
export function useNameCard({ callback, ...options }: NameCardOptions, closeNameCard: () => void) {
  const router = useRouter()
  /** Whose subordinates or sub-agents are listed in the place of the card. */
  const userQueryInfo = shallowRef<ListOwner>()
  // Space name and tenant are filled in by the lookup; without a space in the options, that of the
  // logged-on user is tried first.
  const start = {
    id: textOf(options.id),
    vltUserId: textOf(options.vltUserId),
    unauthorized: Number(options.unauthorized) || 0,
    spaceList: [],
    qzId: textOf(options.qzId) || textOf(vuexBridge.getLogonUser()?.qz_id),
    qzName: '',
    tenantId: '',
  }
  // The list gives way only when somebody has been found, so a failed lookup leaves it as it is.
  const shown = useMember(start, () => void (userQueryInfo.value = undefined))
  const { place, showMember } = shown
  void showMember(start)

  /** The live record of the contact, which has a name before the details come, and tells what the two are. */
  const contact = computed(() => {
    // Empty while only vltUserId is known; the lookup then puts the id into place, and this is
    // computed again.
    const { id } = place.value
    return id ? KWIMCache.getRosterManager().get(id) : undefined
  })
  const relation = computed(() => follow(contact.value)?.rosterType ?? 'none')

  function showDegree(owner?: ListOwner) {
    if (!owner) return
    // Drops the lookup under way first, for its late answer would clear the list that opens here.
    shown.stay()
    userQueryInfo.value = owner
  }

  function backAction({ member_id, vltUserId, isAgent, preUnauthorized }: ListOwner) {
    userQueryInfo.value = undefined
    // If the card already shows the owner, closing the list is enough; an agent is looked up anew
    // in any case.
    const isShown = member_id === place.value.id && !isAgent
    if (!isShown) return showMember({ id: member_id, vltUserId, unauthorized: preUnauthorized })
    shown.forgetParent()
  }

  /** People need no authorisation, whoever leads to them. */
  function showPerson(id: unknown, vltUserId: unknown) {
    // The explicit 0 matters: showMember lays the person over the previous place, whose value
    // would otherwise carry over.
    const person: Person = { id: textOf(id), vltUserId: textOf(vltUserId), unauthorized: 0 }
    if (person.id || person.vltUserId) void showMember(person)
  }

  const showColleague = (_: Member, value: unknown) => {
    // In these records memberId is the member's id, and id serves as vltUserId.
    const { id, memberId } = recordIn(value)
    showPerson(memberId, id)
  }
  const showList = (from: Member) => showDegree(ownerOf(from))

  function showDepartment({ qzId, tenantId, qzName }: Member, value: unknown) {
    const department = recordIn(value)
    const deptId = textOf(department.id) || textOf(recordIn(department.value).id)
    void router.replace({ path: `/main/contacts/org/${qzId}`, query: { qzId, tenantId, qzName, deptId } })
    $eventbus.$emit('closeSearchList')
    closeNameCard()
  }

  const rowActions: Record<string, (from: Member, value: unknown) => void> = {
    superior_info: showColleague,
    org_leader: showColleague,
    dept_manager: showColleague,
    dept_branch_leader: showColleague,
    // Ignores the clicked value and takes the ids from the agent's own details.
    custom_adminName: ({ digitalStaffInfo: agent }) => showPerson(agent?.memberId, agent?.adminId),
    subordinate_count: showList,
    custom_digitalChildListSize: showList,
    main_dept_name: showDepartment,
    parttime_dept: showDepartment,
  }

  /** To the service's page about the user, or to a chat with anybody else. */
  function switchMsgWin({ id, vltUserId, tenantId, digitalStaffInfo }: Member) {
    // Comes before the chat check, which is only for others.
    if (relation.value === 'myself') {
      const url = tenantDataCenterUrl(ownPage + textOf(vuexBridge.getLanguage().alias), tenantId)
      return void pageActions.handleWebWindowOpen({ data: { url, tenantId } }).catch(() => {})
    }
    if (isChatRestricted(id || vltUserId)) return void Toast(lang('您无权对该用户发起会话'))
    closeNameCard()
    if (!digitalStaffInfo) return callback?.({ id, type: 'chat' })
    const { staffId } = digitalStaffInfo
    if (staffId) callback?.({ id: assistantIdOf(staffId), type: 'pubaccount' })
  }

  return {
    ...shown,
    contact,
    relation,
    userQueryInfo,
    backAction,
    // The parent is read before showDegree calls stay, which may put another place back.
    backBtnClick: () => showDegree(place.value.parent),
    // Own keys only, so an inherited name such as toString counts as no action.
    hasAction: (name: string) => Object.hasOwn(rowActions, name),
    showClick: (from: Member, name: string, value: unknown) => rowActions[name]?.(from, value),
    switchMsgWin,
  }
}
