import { shallowReactive } from 'vue'
import { jxEnv } from '../environment'

/** Who asks, and whom. Chat requests carry most of it. */
export interface InitParam {
  /** The assistant's service; the robot of another tenant has its own. */
  host: string
  /** The platform's other services. */
  juvHost: string
  domain: string
  domainid: string
  robotVersion: string
  vltAccessToken: string
  token: string
  tenantid: string
  userid: string
  vltuserid: string
  userInfo: { name: string }
  headUrl: string
  appcode?: string
  bodyDomainId?: string
  msgtype?: string
  uid?: string
  deviceid?: string
  enterpriseid?: string
  robotid?: string
  locale?: string
  devicetype?: string
  extendAttribute?: unknown
  /** Further fields of each question, as the text of a query. */
  bizArgs?: string
  isDialog?: boolean
}

export const initParam = shallowReactive({} as InitParam)

/** What follows from the start record alone. */
export function resetInitParam() {
  const { host = '', vltAccessToken = '' } = jxEnv
  Object.assign(initParam, {
    host,
    juvHost: host,
    domain: `${host}/ombra-aip-vpa/apiregister`,
    domainid: 'plovik',
    robotVersion: 'v2',
    vltAccessToken,
    token: '',
    tenantid: jxEnv.settings?.tenantId ?? '',
    userid: '',
    vltuserid: '',
    userInfo: { name: '' },
    headUrl: '',
  } satisfies InitParam)
}
