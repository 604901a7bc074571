export { type Call, type CallSettings, call } from './call.ts'
export { type FullResponse, type HttpClient, type RequestSettings, http } from './http.ts'
export { serviceApi } from './serviceApi.ts'
export { type ErrorResponse, ServiceError, isError } from './serviceError.ts'
