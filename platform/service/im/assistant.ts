/*
 * Hooks into the messenger so that a typed message to an assistant gets its reply posted in the
 * same conversation, with sender and receiver swapped. Messages to other accounts, and those of
 * another content type, get no reply from here.
 */
import { isClaw, isTenantAssistant } from '#common/ids'
import { answerAs } from '../answers/assistants'
import type { Backend } from '../backend'
import { ownTenant } from '../company/tenantOf'

/**
 * Content that does not parse counts as the text itself; parsed content without a string in
 * `content` gives an empty question.
 */
const textOf = (content: string): string => {
  try {
    const body = JSON.parse(content) as { content?: unknown }
    return typeof body.content === 'string' ? body.content : ''
  } catch {
    return content
  }
}

/** Lets the AI assistants of the company answer what members write to them. */
export function answerMembers(company: Backend): void {
  const { messenger, accounts } = company
  messenger.onAccountMessage = ({ peer, member }, message) => {
    const assistant = isTenantAssistant(peer) || isClaw(peer) ? accounts.get(peer) : undefined
    if (!assistant || message.contentType !== 2) return
    const question = { company, member: Number(member), tenant: ownTenant, text: textOf(message.content) }
    messenger.post({
      from: peer,
      to: member,
      type: 'pubaccount',
      contentType: 2,
      content: JSON.stringify({ content: answerAs(assistant, question) }),
    })
  }
}
