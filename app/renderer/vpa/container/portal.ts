import { fieldsOf, textOf } from '#common/json'
import { jxEnv } from '../environment'
import { ask } from '../http'

/** What the workbench knows of the user. A reply that refuses rejects as it came. */
export async function askPortal(path: string) {
  const { host = '', vltAccessToken = '' } = jxEnv
  const url = `${host}/ombra-apcom-workbench/portal/${path}`
  const reply = fieldsOf(await ask({ url, headers: { vlt_access_token: vltAccessToken } }))
  if (textOf(reply.code) !== '0') throw reply
  return fieldsOf(reply.data)
}
