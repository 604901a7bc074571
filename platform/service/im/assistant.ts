import { isTenantAssistant } from '#common/ids'
import type { Accounts } from './accounts'
import type { Messenger } from './messenger'

const usualName = '小星助理'
export const greeting = `您好，我是${usualName}。报销、请假、会议室的事，直接问我就好。`

const answers: [RegExp, string][] = [
  [/你好|您好|hello|hi\b/i, greeting],
  [/报销|发票/, '报销流程：在「应用」里打开费用报销，上传发票照片，部门负责人审批后三个工作日内打款。'],
  [/请假|年假/, '请假请在「应用」里打开考勤，选择假期类型和时间，提交后由直属上级审批。'],
  [/会议|会议室/, '会议室可在「日程」里预订，六楼的「天狼星」最多坐 20 人。'],
]
const otherwise = '这个问题我还不太会，已经记下来了。您可以换个说法，或者问我报销、请假、会议室相关的问题。'

const textOf = (content: string): string => {
  try {
    const body = JSON.parse(content) as { content?: unknown }
    return typeof body.content === 'string' ? body.content : ''
  } catch {
    return content
  }
}

/** Lets the AI assistants of the company answer what members write to them. */
export function answerMembers(messenger: Messenger, accounts: Accounts): void {
  messenger.onAccountMessage = ({ peer, member }, message) => {
    if (!isTenantAssistant(peer) || message.contentType !== 2) return
    const asked = textOf(message.content)
    const answer = answers.find(([pattern]) => pattern.test(asked))?.[1] ?? otherwise
    const content = answer.replace(usualName, () => accounts.get(peer)?.name ?? usualName)
    messenger.post({
      from: peer,
      to: member,
      type: 'pubaccount',
      contentType: 2,
      content: JSON.stringify({ content }),
    })
  }
}
