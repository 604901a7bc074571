import { type RequestSettings, http } from './http.ts'
import { ServiceError, isError } from './serviceError.ts'

export interface CallSettings extends RequestSettings {
  /** The service checks the request's signature. */
  signed?: boolean
  /** The tenant whose data centre answers; a space stands for its tenant. */
  tenantId?: string
  qzId?: string
  notMultiple?: boolean
}

/** One request of the interface registry: it never rejects, a failure is its result. */
export interface Call {
  get: <Data = unknown>(path: string, query?: object, settings?: CallSettings) => Promise<Data | ServiceError>
  post: <Data = unknown>(path: string, body?: object, settings?: CallSettings) => Promise<Data | ServiceError>
}

async function settle<Data>(request: Promise<Data | ServiceError>) {
  try {
    return await request
  } catch (error) {
    if (isError(error)) return error
    return new ServiceError({ code: 'UNKNOWN', message: String(error) })
  }
}

export const call: Call = {
  get: (path, query, settings) => settle(http.get(path, { ...settings, params: { ...query } })),
  post: (path, body, settings) => settle(http.post(path, body, settings)),
}
