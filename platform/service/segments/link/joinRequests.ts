/*
 * Answers requests to join a group or space and requests for more room, and reports how they
 * stand. The requests are work items of the caller; `requests` finds them by the business data
 * stored in each. A decision goes through `decide`, which picks the first open match and hands it
 * to `decideItem`, while the two status routes translate the outcome into the number their caller
 * expects.
 */
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'
import { type Decision, type WorkItem, done } from '../../work/workItems'
import { decide as decideItem } from '../approvals/decide'

/**
 * Doubles as stored data and as search pattern, which is why every part is optional.
 */
interface About {
  id?: string
  groupId?: string
  memberId?: string
  applyId?: string
}

/** What a request is about lies with its to-do. */
const aboutOf = ({ more }: WorkItem) => (JSON.parse(more) as { businessData?: About }).businessData ?? {}

/** All that were asked the same. */
const requests = (call: Call, about: About) =>
  call.backend.workItems.of(String(call.member)).filter(item => {
    // An empty or missing value sets no condition: with groupId '42' and no memberId, every
    // request about group 42 matches. The comparison is strict, so ids have to be text on both
    // sides.
    const known = aboutOf(item)
    return Object.entries(about).every(([name, value]) => !value || known[name as keyof About] === value)
  })

/** The first answer counts. */
function decide(call: Call, about: About, outcome: Decision) {
  // Items already done are passed over, so a second answer to the same request ends in the 400
  // below.
  const [item] = requests(call, about).filter(({ state }) => state !== done)
  if (!item) throw new Refusal(400, '该申请已处理')
  call.backend.workItems.restore(item.id, item.handler)
  // A refusal comes back as a text and not as a throw, so it has to be turned into an error here.
  const refusal = decideItem(call, item.id, outcome)
  if (refusal) throw new Refusal(403, refusal)
}

/**
 * An open item gives 0 and an agreed one 1. For a rejection the pending list passes -1 and the
 * status list 2.
 */
const stateOf = ({ outcome }: WorkItem, refused: number) =>
  outcome === 'agree' ? 1 : outcome === 'reject' ? refused : 0

function join(call: Call, outcome: Decision) {
  const [groupId, memberId] = [call.text('gid'), call.text('memberId')]
  decide(call, { groupId, memberId }, outcome)
  return {}
}

function upgrade(call: Call, outcome: Decision) {
  decide(call, { groupId: call.text('gid') }, outcome)
  return {}
}

/**
 * The body's list is taken as it comes; a missing one counts as empty, and the answer is then an
 * empty list.
 */
const asked = (call: Call, name: string) => (call.fields[name] ?? []) as { gid: string; memberId?: string }[]

/** Members who want to join a group, and groups that want room for more. */
export const joinRoutes: Routes = {
  'POST /group/pc/acceptApply/:qzId/:gid/:memberId': call => join(call, 'agree'),
  'POST /group/pc/refuseApply/:qzId/:gid/:memberId': call => join(call, 'reject'),
  'POST /group/pc/acceptUpgrade/:gid': call => upgrade(call, 'agree'),
  'POST /group/pc/refuseUpgrade/:gid': call => upgrade(call, 'reject'),
  'POST /group/pc/getPendingGroupApplyList': call =>
    asked(call, 'gidMemberIdDTOList').flatMap(({ gid, memberId }) =>
      requests(call, { groupId: gid, memberId }).map(item => ({ gid, memberId, pending: stateOf(item, -1) })),
    ),
  'POST /group/pc/batchGetApplyStatus': call =>
    asked(call, 'queryApplyStatusDTOList').flatMap(({ gid }) =>
      requests(call, { groupId: gid }).map(item => ({ gid, status: stateOf(item, 2) })),
    ),
}

/**
 * Space requests are found by their `applyId` alone, unlike those of groups.
 */
const answerSpace = (outcome: Decision) => (call: Call) => {
  decide(call, { applyId: call.text('apply_id') }, outcome)
  return {}
}

/** Requests to join a space still go through the older interface. */
export const spaceRequests = portal('/sorrel-ec-php-api-rest/pc-api', {
  'POST /qz/accept': answerSpace('agree'),
  'POST /qz/refuse': answerSpace('reject'),
})
