import { isTenantAssistant } from '#common/ids'
import { meetingRooms } from '../company/rooms'
import type { Account, Accounts } from './accounts'
import type { Messenger } from './messenger'

/** Each says what it is there for. */
export const greetingOf = ({ name, description }: Pick<Account, 'name' | 'description'>) =>
  `您好，我是${name}。${description}，直接问我就好。`

const answers: [RegExp, string][] = [
  [/报销|发票/, '报销流程：在「应用」里打开费用报销，填写金额和事由，部门负责人审批后三个工作日内打款。'],
  [
    /差旅|出差|住宿/,
    '一线城市住宿每晚不超过 500 元，其他城市 350 元。出差前请在「应用」里打开差旅管理提交申请。',
  ],
  [/请假|年假|休假/, '请假请在「应用」里打开休假申请，选择类型和日期，提交后由部门负责人审批。'],
  [/会议/, `会议室请在「应用」里打开会议室预订，可以选${meetingRooms.join('、')}。`],
  [/访谈/, '整理访谈可以分三段写：背景、问题、期望，每一条附上受访者的原话。'],
  [/故事|需求/, '用户故事这样写：作为某类用户，我想做某件事，以便得到某个好处。一周做不完的，按步骤拆开。'],
]
const otherwise = '这个问题我还不太会，已经记下来了。您可以换个说法再问。'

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
    const account = accounts.get(peer)
    const isGreeting = account && /你好|您好|hello|hi\b/i.test(asked)
    const content = isGreeting
      ? greetingOf(account)
      : (answers.find(([pattern]) => pattern.test(asked))?.[1] ?? otherwise)
    messenger.post({
      from: peer,
      to: member,
      type: 'pubaccount',
      contentType: 2,
      content: JSON.stringify({ content }),
    })
  }
}
