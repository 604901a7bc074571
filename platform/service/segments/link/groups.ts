/*
 * Serves the portal's requests about groups: making and changing them, their members and roles,
 * their super and upgrade state, and lists of them. Handlers find the group with `groupOf` and
 * pass its messaging id, with the caller as `actor`, to `groupActions`, which acts on the caller's
 * behalf. Settings are written through `changeRules`, except for upgrade requests, which have a
 * stricter check. Answers are built from `portalRecord` and `description`, two views of the same
 * group that `create` joins.
 */
import { randomUUID } from 'node:crypto'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { keyAccounts } from '../../company/conversations'
import { isOutsider } from '../../company/organisation'
import { type Group, type GroupSettings, groupKinds, kindOf } from '../../im/groups'
import { cardRoutes } from './groupCards'
import { groupApps } from './groupApps'
import { groupOf } from './groupOf'
import { askToAdd, mustAsk } from './newMembers'

/**
 * Stands in for a group without a `maxUsers` of its own, and is also the limit that getConfigList
 * reports for each tenant.
 */
const defaultMaximum = 500
const upgradeMaximums = [500, 1000, 2000, 5000]

/**
 * The messaging side takes member ids as text, while the session's member is used as it is with
 * `people`.
 */
const actor = (call: Call) => String(call.member)

/** What the portal knows of a group besides its members and messages. */
export function portalRecord(call: Call, group: Group) {
  const { id, gid, space, changed, settings } = group
  // The tenant is looked up among the caller's own spaces, so it stays undefined for a caller
  // outside the group's space, and for a group without one.
  const tenant = call.backend.people.spacesOf(call.member).find(candidate => candidate.id === space)?.tenant
  return {
    imGroupId: id,
    gid,
    groupType: kindOf(group),
    groupLabelId: settings.label ?? '',
    qzId: space ?? undefined,
    ytenantId: tenant,
    businessId: '',
    superFlag: Number(settings.superFlag ?? false),
    businessts: changed,
  }
}

/** `grade` 0 is what the messaging side calls true: new members need an approval. */
const description = (group: Group) => ({
  imGroupId: group.id,
  gid: group.gid,
  groupName: group.name,
  groupLogo: group.photo,
  description: group.description,
  createdTime: Math.floor(group.created / 1000),
  creator: group.owner,
  maxNum: group.settings.maxUsers ?? defaultMaximum,
  pub: group.settings.public ? 1 : 0,
  grade: group.settings.grade ? 0 : 1,
})

function create(call: Call) {
  // An empty, zero or non-numeric qzId means a group without a space, and the membership check is
  // skipped.
  const space = Number(call.text('qzId')) || undefined
  if (space && !call.backend.people.spacesOf(call.member).some(({ id }) => id === space)) {
    throw new Refusal(403, '您不在该空间中')
  }
  // Ids that `people` doesn't know are dropped from the members, and a missing name becomes 群聊.
  const group = call.backend.groupActions.create({
    name: call.text('groupName') || '群聊',
    owner: actor(call),
    members: call.texts('memberIdList').filter(id => call.backend.people.get(id)),
    photo: call.text('groupLogo'),
    description: call.text('description'),
    space,
    isCooperation: call.text('groupType') === '2',
    settings: {
      public: call.text('pub') === '1',
      grade: call.text('grade') === '0',
      superFlag: call.text('superFlag') === '1',
    },
  })
  return { ...portalRecord(call, group), ...description(group), id: group.id, name: group.name }
}

function update(call: Call) {
  const { groupActions } = call.backend
  const { id } = groupOf(call)
  const { fields } = call
  // Only fields present in the request are passed on, so a missing one keeps its value while an
  // empty description can still clear the old one.
  const group = groupActions.describe(id, actor(call), {
    ...(fields.groupName !== undefined && { name: call.text('groupName') }),
    ...(fields.description !== undefined && { description: call.text('description') }),
    ...(fields.groupLogo !== undefined && { photo: call.text('groupLogo') }),
  })
  // As with `create`, grade '0' turns approval on; `description` reports it back as 0.
  const settings = {
    ...(fields.pub !== undefined && { public: ['1', 'true'].includes(call.text('pub')) }),
    ...(fields.grade !== undefined && { grade: call.text('grade') === '0' }),
  }
  // `changeRules` runs only when a rule was sent, since it notifies the members. Its result is
  // then the newer state of the group, so that one is described.
  return description(Object.keys(settings).length ? changeRules(call, id, settings) : group)
}

/** Every member hears of it. */
export function changeRules(call: Call, id: string, settings: GroupSettings): Group {
  const { groupActions, messenger } = call.backend
  // The role is checked before the write. The result isn't used, so a refusal has to come as a
  // throw to stop the change.
  groupActions.require(id, actor(call), 'admin')
  const group = messenger.groups.changeSettings(id, settings)
  groupActions.tellUpdate(group, 'modify', actor(call), [])
  return group
}

/**
 * Returns the handler itself, so the upgrade and downgrade routes differ only in the flag they
 * fix.
 */
const setSuper = (superFlag: boolean) => (call: Call) => {
  changeRules(call, groupOf(call).id, { superFlag })
  return {}
}

/** 4: nobody has asked for more places; 0: somebody has. */
function upgradeStatus(call: Call) {
  // An unset request and a cleared one, stored as '', both read as status 4.
  const fromId = groupOf(call).settings.upgradeRequest ?? ''
  return { status: fromId ? 0 : 4, fromId }
}

function upgrade(call: Call) {
  const { id } = groupOf(call)
  call.backend.groupActions.require(id, actor(call), 'owner')
  // Status '1' files a request under a fresh id, which `upgradeStatus` then reports with status 0.
  // Any other status stores '' and so withdraws it.
  const fromId = call.text('status') === '1' ? randomUUID() : ''
  // Written directly and not through `changeRules`, so no 'modify' update is sent; the owner's
  // role was checked above.
  call.backend.messenger.groups.changeSettings(id, { upgradeRequest: fromId })
  return { fromId }
}

const admins = (on: boolean) => (call: Call) => {
  call.backend.groupActions.setAdmins(groupOf(call).id, actor(call), call.texts('memberIdList'), on)
  return {}
}

function transfer(call: Call) {
  call.backend.groupActions.transfer(groupOf(call).id, actor(call), call.text('memberId'))
  return {}
}

export const groupRoutes: Routes = {
  'POST /group/pc/create': create,
  'POST /group/pc/update': update,
  'POST /group/pc/addMembers': call => {
    const { groupActions, people } = call.backend
    // Members may be named by plain id or by a `vltUserId` such as 'u12', which loses its 'u' and
    // becomes '12'. Ids unknown to `people` are dropped from both lists.
    const members = [
      ...call.texts('memberIdList'),
      ...call.texts('vltUserIdList').map(id => id.replace(/^u/, '')),
    ].filter(id => people.get(id))
    // No role is named here, because ordinary members may add people too; `mustAsk` then decides
    // whether the invitation happens now or becomes a request to the managers.
    const group = groupActions.require(groupOf(call).id, actor(call))
    if (mustAsk(call, group)) return askToAdd(call, group, members)
    groupActions.invite(group.id, actor(call), members)
    return {}
  },
  'POST /group/pc/deleteMembers': call => {
    call.backend.groupActions.kick(groupOf(call).id, actor(call), call.texts('memberIdList'))
    return {}
  },
  'POST /group/pc/addAdmins': admins(true),
  'POST /group/pc/deleteAdmins': admins(false),
  'GET /group/pc/exit': call => {
    call.backend.groupActions.leave(groupOf(call).id, actor(call))
    return {}
  },
  'POST /group/pc/transfer': transfer,
  'POST /group/pc/dissolve': call => {
    call.backend.groupActions.dissolve(groupOf(call).id, actor(call))
    return {}
  },

  'GET /group/pc/getInfo/:gid': call => {
    const group = groupOf(call)
    call.backend.groupActions.require(group.id, actor(call))
    return description(group)
  },
  'POST /group/mobile/upgradeSuper': setSuper(true),
  'POST /group/mobile/downgradeSuper': setSuper(false),
  'GET /group/pc/upgradeStatus/:gid': upgradeStatus,
  'POST /group/pc/upgrade/:gid': upgrade,
  'GET /group/pc/appList': call => {
    const { hiddenApps = [] } = groupOf(call).settings
    const apps = groupApps(call.backend.url)
    // Apps are on by default: a group's settings list only those to hide.
    return { groupAppList: apps.filter(({ serviceCode }) => !hiddenApps.includes(serviceCode!)) }
  },
  'GET /groupService/pc/getList': call => ({
    groupServiceList: (groupOf(call).settings.services ?? []).map(serviceCode => ({ serviceCode })),
    hash: '',
  }),
  ...cardRoutes,
  'GET /group/pc/getSuperList': () => ({ groupList: [] }),
  'GET /group/pc/getList': call => {
    const { groups } = call.backend.messenger
    // Without a keyword every name matches. The kind is checked only for groupType '1', which
    // narrows the list to `groupKinds.own`.
    const found = groups
      .of(actor(call))
      .filter(group => group.name.includes(call.text('keywords')))
      .filter(group => call.text('groupType') !== '1' || kindOf(group) === groupKinds.own)
    // `memberNum` counts only ids that `people` knows, so it can be lower than the number of ids
    // in the group.
    return call.page(found).map(group => ({
      ...portalRecord(call, group),
      groupName: group.name,
      groupLogo: group.photo,
      memberNum: groups.memberIds(group.id).filter(id => call.backend.people.get(id)).length,
      labelId: '',
    }))
  },
  'POST /group/mobile/getGroupInfoByImGroupId': call =>
    call
      .texts('imGroupIdList')
      .map(id => call.backend.messenger.groups.get(id))
      .filter(group => group !== undefined)
      .map(group => portalRecord(call, group)),
  'GET /group/pc/getInfoList': call => {
    // The lower bound is one above the `pubts` the client sends, so 1000 asks from 1001.
    // `portalRecord` gives the matching value of each group as `businessts`.
    const groups = call.backend.messenger.groups.of(actor(call), Number(call.text('pubts')) + 1)
    const groupInfoList = call.page(groups, 200).map(group => portalRecord(call, group))
    return { groupInfoList, version: 1 }
  },
  'GET /group/pc/getLabels': () => ({ groupLabelInfoList: [keyAccounts] }),
  'POST /groupConfig/pc/getConfigList': call =>
    Object.fromEntries(
      call
        .texts('ytenantIdList')
        .map(tenant => [tenant, { maxNum: defaultMaximum, upgradeMaxNumList: upgradeMaximums }]),
    ),
  'POST /group/pc/isInSameSpace': call => {
    const { people } = call.backend
    // assistants belong to every space
    const members = call
      .texts('memberIdList')
      .map(Number)
      .filter(id => people.get(id))
    // Keeps those of the caller's spaces that every named member belongs to. If the caller is in A
    // and B, one member in both and another only in B, the answer is B. A single outsider empties
    // the list; if no id is known, all the caller's spaces remain.
    const shared = people
      .spacesOf(call.member)
      .filter(({ id }) => members.every(member => people.spacesOf(member).some(space => space.id === id)))
      .filter(() => !members.some(isOutsider))
    return {
      isInGroup: shared.length > 0,
      qzList: shared.map(({ id, shortName, tenant }) => ({ id, name: shortName, ytenantId: tenant })),
    }
  },

  'POST /group/pc/checkSecurityPopup': () => ({ needPopup: false }),
  /** The phone says yes after a moment; its answer comes as a push. */
  'POST /group/pc/sendConfirmationCard': call => {
    const { messenger, pendingCards } = call.backend
    const reqId = call.text('businessId')
    const member = actor(call)
    // The card waits under `reqId`, the same businessId by which cancelConfirmationCard withdraws
    // it. The push returns that id, so the client can tell which question was confirmed.
    pendingCards.ask(reqId, () =>
      messenger.push([member], {
        category: 'two-factor-auth',
        from: member,
        attributes: { action: 'CONFIRMED', reqId },
      }),
    )
    return {}
  },
  'POST /group/pc/cancelConfirmationCard': call => {
    call.backend.pendingCards.cancel(call.text('businessId'))
    return {}
  },
}
