import { fieldsOf, textOf } from '#common/json'
import { ask } from '../http'
import { jxEnv } from '../environment'

export interface OfferedPackage {
  /** The address of its archive. */
  sourse: string
  version: string
}

/** What the service offers: of the pages themselves (0), or of a card (1). Nothing when it has none. */
export async function checkPackage(type: 0 | 1, modelId = ''): Promise<OfferedPackage | undefined> {
  const { host = '', vltAccessToken = '' } = jxEnv
  const query = `type=${type}&modelId=${encodeURIComponent(modelId)}`
  const reply = await ask({
    url: `${host}/ombra-craftel-mobile/vpa/carlist?${query}`,
    headers: { vlt_access_token: vltAccessToken },
  })
  const { status, result } = fieldsOf(reply)
  const { sourse, version } = fieldsOf(result)
  return status ? { sourse: textOf(sourse), version: textOf(version) } : undefined
}
