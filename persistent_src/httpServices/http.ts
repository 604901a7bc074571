import { ServiceError, isError } from './serviceError.ts'

export interface RequestSettings {
  /** Query values; absent ones are left out. */
  params?: Record<string, unknown>
  headers?: Record<string, unknown>
  /** Milliseconds; 0 waits for ever. */
  timeout?: number
  option?: {
    /** The address is used as it is: no data centre is looked up. */
    notMultiple?: boolean
    /** Resolves with status, headers and body instead of the reply's data. */
    fullData?: boolean
  }
  responseType?: 'json' | 'text' | 'blob' | 'arraybuffer'
  onUploadProgress?: (progress: { loaded: number; total: number }) => void
  signal?: AbortSignal
}

export interface FullResponse<Data = unknown> {
  status: number
  headers: Record<string, string>
  data: Data
}

export interface HttpClient {
  get: <Data = unknown>(url: string, settings?: RequestSettings) => Promise<Data | ServiceError>
  head: (url: string, settings?: RequestSettings) => Promise<Record<string, string> | ServiceError>
  delete: <Data = unknown>(url: string, settings?: RequestSettings) => Promise<Data | ServiceError>
  post: <Data = unknown>(
    url: string,
    body?: unknown,
    settings?: RequestSettings,
  ) => Promise<Data | ServiceError>
  put: <Data = unknown>(
    url: string,
    body?: unknown,
    settings?: RequestSettings,
  ) => Promise<Data | ServiceError>
  isError: typeof isError
}

const notReady = async () => {
  throw new ServiceError({ code: 'NOT_READY', message: '请调用 init(..) 函数进行初始化！' })
}

export const http: HttpClient = {
  get: notReady,
  head: notReady,
  delete: notReady,
  post: notReady,
  put: notReady,
  isError,
}
