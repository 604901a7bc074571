/*
 * Settles a work item for the member who handles it and lets its starter know. Refusals come back
 * as text and success as undefined, so the caller must check the result; the approvals route turns
 * the text into a 409.
 */
import type { Call } from '../../http/call'
import { unmarked } from '../../http/markup'
import { translatorOf } from '../../pages/language'
import { titleIn } from '../../work/titles'
import { type Decision, documentAddress } from '../../work/workItems'
import { admit, isOutOfOffice } from '../link/newMembers'

export const isDecision = (text: string): text is Decision => text === 'agree' || text === 'reject'

const words = { agree: '{title}已同意', reject: '{title}已退回' }

/** Decides about a to-do of the one who asks, and tells who has started it. Answers why not, where that fails. */
export function decide(call: Call, id: string, outcome: Decision, opinion = ''): string | undefined {
  const { backend, member } = call
  const { notices, people, workItems } = backend
  const { refusal } = workItems.moreOf(id)
  if (refusal) return refusal
  const item = workItems.get(id)
  if (item && isOutOfOffice(call, item)) return '没有权限'
  // This call both tests and stores the decision. A second attempt ends here, before admit and the
  // notice could run again.
  if (!item || !workItems.decide(id, String(member), outcome, opinion)) return '该待办已处理'
  admit(call, item, outcome)
  const { starter, title } = item
  // The notice follows the language of the starter, who reads it, not of the one deciding.
  const t = translatorOf(backend.records, Number(starter))
  if (starter === String(member)) return undefined
  notices.add({
    account: 'notify_app',
    member: starter,
    category: 'approvalResult',
    title: t(words[outcome], { title: titleIn(title, t) }),
    content: unmarked([people.get(member)?.name, opinion].filter(Boolean).join('：')),
    business: { serviceCode: 'approval', webUrl: documentAddress(backend.url, id) },
  })
  return undefined
}
