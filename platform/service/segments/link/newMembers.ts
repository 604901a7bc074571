/*
 * Turns an invitation into a group that needs approval into work items for its managers, and
 * carries out their answer. `mustAsk` tells whether approval is needed, `askToAdd` creates one
 * item per new member and manager, and `admit` settles all items of one member together. The link
 * between them is the `businessKey`, which the items for one member and group share.
 */
import type { Call } from '../../http/call'
import { unmarked } from '../../http/markup'
import type { Group } from '../../im/groups'
import { translatorFor } from '../../pages/language'
import type { Decision, WorkItem } from '../../work/workItems'

/**
 * The part of a work item's `more` that is read back here; `askToAdd` writes it as JSON-ready
 * data.
 */
interface Request {
  businessKey?: string
  businessData?: { groupId?: string; memberId?: string }
}

/**
 * Somebody outside the group has no affiliation and so counts as no manager.
 */
const isManager = ({ backend }: Call, { id }: Group, member: string) =>
  ['owner', 'admin'].includes(backend.messenger.groups.memberOf(id, member)?.affiliation ?? '')

/** Those who run the group bring in whom they like. */
export const mustAsk = (call: Call, group: Group): boolean =>
  Boolean(group.settings.grade) && !isManager(call, group, String(call.member))

/** Each of those who run the group can let the new members in. */
export function askToAdd(call: Call, group: Group, members: string[]) {
  const { people, workItems, messenger } = call.backend
  const { id, gid, name, space } = group
  const managers = messenger.groups.memberIds(id).filter(member => isManager(call, group, member))
  // People already in the group are skipped, so no one is asked about them.
  for (const memberId of members.filter(member => !messenger.groups.memberOf(id, member))) {
    const businessKey = `joinGroup_${gid}_${memberId}`
    // Asking again doesn't double the items. If managers 1 and 2 run group 42 and 1 already has an
    // item under 'joinGroup_42_7', only 2 gets a new one.
    const asked = workItems.sharing(businessKey).map(({ handler }) => handler)
    for (const handler of managers.filter(manager => !asked.includes(manager)))
      workItems.add({
        starter: String(call.member),
        handler,
        category: 'group',
        title: `${people.get(call.member)?.name}提交的入群申请`,
        content: unmarked(`${people.get(memberId)?.name} · ${name}`),
        more: { businessKey, businessData: { groupId: String(gid), memberId, qzId: space }, buttons: [] },
      })
  }
  return { code: 0, message: translatorFor(call)('已提交申请，等待群管理员审核') }
}

/**
 * Other kinds of work items give undefined, on which `isOutOfOffice` answers false and `admit`
 * does nothing.
 */
const groupOf = ({ backend }: Call, { businessKey = '', businessData }: Request) =>
  businessKey.startsWith('joinGroup')
    ? backend.messenger.groups.byGid(Number(businessData?.groupId))
    : undefined

/** Whether the one who was asked has no say in the group any more. */
export function isOutOfOffice(call: Call, item: WorkItem): boolean {
  const group = groupOf(call, JSON.parse(item.more) as Request)
  return group !== undefined && !isManager(call, group, String(call.member))
}

/** The first answer settles it for all who were asked. */
export function admit(call: Call, item: WorkItem, outcome: Decision): void {
  const { workItems, groupActions } = call.backend
  const request = JSON.parse(item.more) as Request
  const group = groupOf(call, request)
  if (!group) return
  // The key is certain to exist here, because `groupOf` finds a group only for keys that begin
  // with 'joinGroup'.
  for (const { id, handler } of workItems.sharing(request.businessKey!)) {
    workItems.restore(id, handler)
    workItems.decide(id, handler, outcome)
  }
  const { memberId } = request.businessData!
  // The invitation is made once, after the loop and in the name of the one who answered, however
  // many managers were asked. A rejection only closes the items.
  if (outcome === 'agree' && memberId) groupActions.invite(group.id, String(call.member), [memberId])
}
