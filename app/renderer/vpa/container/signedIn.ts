import { fieldsOf, textOf } from '#common/json'
import { untilAnswered } from '#common/untilAnswered'
import { jxEnv } from '../environment'
import { ask } from '../http'
import { initParam } from './initParam'

const workbench = '/ombra-apcom-workbench/portal'

interface Answering {
  success: (user: Partial<typeof initParam>) => void
  error: (reason: unknown) => void
}

async function read(path: string) {
  const { host = '', vltAccessToken = '' } = jxEnv
  const reply = fieldsOf(await ask({ url: host + path, headers: { vlt_access_token: vltAccessToken } }))
  if (textOf(reply.code) !== '0') throw new Error(textOf(reply.msg) || `code ${textOf(reply.code)}`)
  return fieldsOf(reply.data)
}

async function readUser() {
  const [layout, space] = await Promise.all([
    read(`${workbench}/layout2/index`),
    read(`${workbench}/user/userCodeV2/qzInfo`),
  ])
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
