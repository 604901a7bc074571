import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { plainHttp } from '#http'
import type { NewestPackage } from './records'

const address = '/ombra-apcom-file/zeq-resource/mobile/resource/get_newest'
const withdrawn = '21'

/** What the resource service offers now. `offline`: the resource is no longer there. */
export async function fetchNewestResource(
  resourceid: string,
  timeout?: number,
): Promise<{ data?: NewestPackage; offline: boolean }> {
  try {
    const reply = await plainHttp.get(appConfig.dovHost + address, {
      params: { resourceid },
      headers: { mobileAuth: deploymentSettings.resourceAccessToken },
      timeout,
    })
    const { error_code: code, error_description: description, data } = fieldsOf(reply.data)
    if (code === '0') return { data: fieldsOf(data) as unknown as NewestPackage, offline: false }
    logger.warn({ message: `⚠️ get_newest接口报错：${textOf(code)}:${textOf(description)}` })
    return { offline: code === withdrawn }
  } catch (error) {
    logger.warn({ message: '⚠️ get_newest API call failed', extra: { error } })
    return { offline: false }
  }
}
