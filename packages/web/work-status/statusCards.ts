import type { OwnnessInfo } from '#http/workStatus'

/** What a click on the picker's first card asks for, and what the list is told after a new status was saved. */
export const newStatus = 'add'
/** No status at all. */
export const stateless: OwnnessInfo = { id: 0, type: -1, icon: '', description: '无状态' }

/**
 * The status to mark when the list is shown: the hinted one, else the member's current one. After "add" it is the one that
 * was not there before, wherever the service puts it.
 */
export function statusToChoose(statuses: OwnnessInfo[], hint?: string | number, before: OwnnessInfo[] = []) {
  const isOld = (status: OwnnessInfo) => before.some(({ id }) => id === status.id)
  if (hint === newStatus) return statuses.find(status => !isOld(status)) ?? statuses[0]
  const isWanted = ({ id, isCurrent }: OwnnessInfo) =>
    hint === undefined ? isCurrent === true : String(id) === String(hint)
  return statuses.findLast(isWanted)
}

const sources: Record<string, string> = {
  21: '【日程会议】',
  22: '【人力系统】',
  23: '【人力系统】',
  24: '【人力系统】',
}

/** The system that keeps a status up to date; '' for none. */
export const sourceOf = ({ associateId, code = '' }: OwnnessInfo) =>
  associateId && Object.hasOwn(sources, code) ? sources[code]! : ''

export const autoReplyOf = ({ autoReplies }: OwnnessInfo) =>
  autoReplies?.findLast(({ isDefault }) => isDefault)?.message
