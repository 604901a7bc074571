import { fieldsOf, textOf } from '#common/json'
import { untilAnswered } from '#http/untilAnswered'
import { initParam } from './initParam'
import { askPortal } from './portal'

interface Answering {
  success: (user: Partial<typeof initParam>) => void
  error: (reason: unknown) => void
}

async function readUser() {
  const [layout, space] = await Promise.all([askPortal('layout2/index'), askPortal('user/userCodeV2/qzInfo')])
  const user = fieldsOf(layout.userInfo)
  return {
    tenantid: textOf(user.tenant_id),
    vltuserid: textOf(user.vlt_user_id),
    userid: textOf(space.memberId),
    userInfo: { name: textOf(user.name) },
    headUrl: textOf(user.avatar),
  }
}

const askUser = ({ success, error }: Answering) => void readUser().then(success, error)

/** Learns who the user is. While the service is away the page works without, and asks again. */
export const learnUser = () =>
  untilAnswered(
    askUser,
    { success: user => void Object.assign(initParam, user), error() {} },
    { event: 'assistantUser' },
  )
