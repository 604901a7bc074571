import { fieldsOf, textOf } from '#common/json'
import { jxEnv } from '../environment'
import { ask } from '../http'
import { atService } from '../serviceAddress'
import { getLocalServer } from './localServer'

export interface OfferedPackage {
  /** The address of its archive. */
  sourse: string
  version: string
}

/** Where to ask for a package: of the pages themselves (0), or of a card (1). */
export function checkAddress(type: number, modelId = ''): string {
  const query = `type=${type}&modelId=${encodeURIComponent(modelId)}`
  const local = getLocalServer()
  return local
    ? `${local}/checkUpdateLocal?${query}`
    : atService(`/ombra-craftel-mobile/vpa/carlist?${query}`)
}

/** What is offered there. Nothing when there is none. */
export async function checkPackage(type: 0 | 1, modelId?: string): Promise<OfferedPackage | undefined> {
  const headers = getLocalServer() ? undefined : { vlt_access_token: jxEnv.vltAccessToken ?? '' }
  const { status, result } = fieldsOf(await ask({ url: checkAddress(type, modelId), headers }))
  const { sourse, version } = fieldsOf(result)
  return status ? { sourse: textOf(sourse), version: textOf(version) } : undefined
}
