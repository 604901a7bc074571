import { isTenantAssistant } from '#common/ids'
import type { Backend } from '../backend'
import { knownAnswer } from '../company/knowledge'
import type { Account } from './accounts'

/** Each says what it is there for. */
export const greetingOf = ({ name, description }: Pick<Account, 'name' | 'description'>) =>
  `您好，我是${name}。${description}，直接问我就好。`

const otherwise = '这个问题我还不太会。您可以问我今天的日程、同事的电话，或者报销、请假、会议室的事。'

const textOf = (content: string): string => {
  try {
    const body = JSON.parse(content) as { content?: unknown }
    return typeof body.content === 'string' ? body.content : ''
  } catch {
    return content
  }
}

type Company = Pick<Backend, 'messenger' | 'accounts' | 'appointments' | 'people' | 'now'>

/** Lets the AI assistants of the company answer what members write to them. */
export function answerMembers(company: Company): void {
  const { messenger, accounts } = company
  messenger.onAccountMessage = ({ peer, member }, message) => {
    if (!isTenantAssistant(peer) || message.contentType !== 2) return
    const asked = textOf(message.content)
    const account = accounts.get(peer)
    const isGreeting = account && /你好|您好|hello|hi\b/i.test(asked)
    const content = isGreeting
      ? greetingOf(account)
      : (knownAnswer(company, Number(member), asked) ?? otherwise)
    messenger.post({
      from: peer,
      to: member,
      type: 'pubaccount',
      contentType: 2,
      content: JSON.stringify({ content }),
    })
  }
}
