export { type CallSettings, call, servicePath } from './call'
export {
  getDomainByTenantId,
  getDomainUrl,
  isTrustedPage,
  resolveServiceUrl,
  tenantDataCenterUrl,
} from './domains'
export { init } from './hooks'
export { type HttpClient, type RequestSettings, http } from './http'
export { type FullResponse, plainHttp } from './plainHttp'
export { serviceApi } from './serviceApi'
export { type ErrorResponse, ServiceError, isError } from './serviceError'
