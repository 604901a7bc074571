import { deploymentSettings } from '#common/deployment'
import { vuexBridge } from '#common/vuexBridge'
import { fieldsOfNow, letIn } from './admission'
import { noAnswer } from './failure'
import { type RequestSettings, http } from './http'
import { findSettings } from './lateSettings'
import { ServiceError, isError } from './serviceError'
import { signServiceUrl } from './signing'
import type { SpaceScope, TenantScope } from './requestParts'

export interface CallSettings extends RequestSettings, TenantScope, SpaceScope {
  /** The service checks a signature over the query, or over the body of a POST. */
  signed?: boolean
  /** Straight to the portal, whatever the tenant's data centre. */
  notMultiple?: boolean
}

/** Paths that each deployment chooses; '' until it has. */
export const servicePath = (name: string) => deploymentSettings.servicePaths[name] ?? ''

function settingsOf(settings: CallSettings): RequestSettings {
  const { tenantId, qzId = '', notMultiple, headers, option } = settings
  const ofSpace = 'qzId' in settings ? vuexBridge.getTenantIdBySpaceId(qzId) : undefined
  return {
    ...settings,
    params: settings.params && fieldsOfNow(settings.params),
    headers: { tenantId: tenantId || ofSpace, ...headers },
    option: { notMultiple, ...option },
  }
}

/** A failure is a result here: callers test it with `isError` and never catch. */
export async function settle<Data>(send: () => Promise<Data | ServiceError>) {
  try {
    const settings = findSettings()
    if (settings) await settings
    return await send()
  } catch (error) {
    return isError(error) ? error : noAnswer(error, { url: '', method: '' })
  }
}

/** A path that the deployment has not chosen yet is asked for nowhere. */
async function request<Data>(path: string, send: () => Promise<Data | ServiceError>) {
  if (!path) return new ServiceError({ code: 'NO_PATH', message: '未配置服务地址' })
  return settle(async () => {
    await letIn(path)
    return send()
  })
}

const fieldsOf = (body: object = {}) => (Array.isArray(body) ? {} : { ...body })

/** One request of the interface registry. */
export const call = {
  get<Data = unknown>(path: string, query: object = {}, settings: CallSettings = {}) {
    return request(path, () => {
      const fields = fieldsOfNow({ ...query })
      return settings.signed
        ? http.get<Data>(signServiceUrl(path, fields, fields), settingsOf(settings))
        : http.get<Data>(path, { ...settingsOf(settings), params: fields })
    })
  },
  post<Data = unknown>(path: string, body: object = {}, settings: CallSettings = {}) {
    return request(path, () => {
      const fields = fieldsOfNow(body)
      const address = settings.signed ? signServiceUrl(path, fieldsOf(fields)) : path
      return http.post<Data>(address, fields, settingsOf(settings))
    })
  },
}
