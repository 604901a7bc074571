import { appConfig } from '#common/appConfig'
import { type Clock, systemClock } from '#common/clock'
import { fieldsOf, flagIn, numberIn, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { isWebAddress, joinAddress } from '../address'
import { call } from '../call'
import { tenantDataCenterUrl } from '../domains'
import { libraryPage } from '../libraryPage'
import { type EntityScope, type Id, ofEntity } from '../requestParts'
import { ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, asItIs, refuse } from './answer'

/** The tenant that all personal files belong to. */
const personalTenant = 'ec_social'
const personal = 2
const pages = `${libraryPage}#`

/** Whose file it is. */
export interface CloudFileScope extends EntityScope {
  qz_id?: Id
  fileQzId?: Id
  /** A file that another domain shared, with the tenant that it names. */
  shareDomainUrl?: string
  business_tenant_id?: string
}

export interface CloudFile extends CloudFileScope {
  fid: string
  /** The kind of conversation that the file belongs to. */
  imFileType?: number
}

const spaceTenant = ({ fileQzId, qz_id }: CloudFileScope) =>
  vuexBridge.getTenantIdBySpaceId(fileQzId || qz_id || '')

/** Where files were shared, as the service has said. A message could name any other place under a file's name. */
const shareDomains = new Set<string>()
const sharedAt = ({ shareDomainUrl = '' }: CloudFileScope) =>
  shareDomains.has(shareDomainUrl) ? shareDomainUrl : undefined

function businessTenant(scope: CloudFileScope): string | undefined {
  if (sharedAt(scope)) return scope.business_tenant_id || undefined
  if (Number(scope.entityType) === personal) return personalTenant
  return (Number(scope.entityType) === 1 && spaceTenant(scope)) || undefined
}

/** Personal files have a tenant in the query, and none in the header. */
const settingsOf = (scope: CloudFileScope) => {
  const tenantId = businessTenant(scope)
  return { ...ofEntity(scope), headers: { tenantId: tenantId === personalTenant ? '' : tenantId } }
}

/** A page about a file: where it was shared, at the portal, or at the data centre of its tenant. */
function pageAddress(path: string, scope: CloudFileScope, tenantId: string): string {
  const domain = sharedAt(scope)
  if (domain) return joinAddress(domain, path)
  if (Number(scope.entityType) === personal) return joinAddress(appConfig.dovHost, path)
  return tenantDataCenterUrl(path, tenantId || undefined)
}

export function getFileDetailUrl({ fid, imFileType, ...scope }: CloudFile): string {
  const locale = vuexBridge.getLanguage().alias ?? 'zh_CN'
  const file = `fid=${encodeURIComponent(fid)}&mod=document&domainCode=OA&locale=${locale}`
  const owner = imFileType ? `&IM=${imFileType}` : ''
  return pageAddress(
    `${pages}/fileDetail?${file}${owner}`,
    scope,
    vuexBridge.getTenantIdBySpaceId(scope.qz_id ?? ''),
  )
}

function onlineEditPage({ fid, imFileType, ...scope }: CloudFile): string {
  const owner = imFileType && !sharedAt(scope) ? `&IM=${imFileType}` : ''
  return pageAddress(`${pages}/fileEdit/p/${encodeURIComponent(fid)}${owner}`, scope, spaceTenant(scope))
}

export interface FileRights {
  fileAcl?: { preview?: boolean; edit?: boolean; auth?: boolean; download?: boolean }
  fileInfo?: { creator?: Id; creator_name?: string }
}

interface EditSession extends FileRights {
  editUrl?: string
}

/** The editing service may be busy: it then says where to ask again, and when. */
function waitIn(reply: unknown) {
  if (isError(reply) ? Number(reply.code) !== 1 : !flagIn(fieldsOf(reply).needWait)) return
  const own = fieldsOf(isError(reply) ? reply.response : reply)
  const inner = fieldsOf(own.data)
  const address = textOf(own.statusUrl) || textOf(inner.statusUrl)
  return address ? { address, pause: numberIn(own.wait ?? inner.waitTime) ?? 1000 } : undefined
}

const patience = 10_000
const timeout = () => new ServiceError({ code: 'ECONNABORTED', message: 'timeout' })

async function untilReady(ask: (address?: string) => Promise<unknown>, clock: Clock) {
  const end = clock.now() + patience
  for (let address: string | undefined; ;) {
    const reply = await ask(address)
    const wait = waitIn(reply)
    if (isError(reply) && !wait) return reply
    const left = end - clock.now()
    if (left <= 0) return timeout()
    if (!wait) return reply as EditSession
    await new Promise<void>(resolve => void clock.after(Math.min(wait.pause, left), resolve))
    if (wait.pause >= left) return timeout()
    address = wait.address
  }
}

export interface OnlineEditRequest extends CloudFile {
  accessToken?: string
  sessionId?: string
  member_id?: string
  fileUrl?: string
  groupId?: Id
}

/** Where a file is changed online, and what the user may do there. */
export async function getOnlineEditUrl(
  request: OnlineEditRequest & Callbacks<EditSession & { url: string }>,
  clock = systemClock,
) {
  const { accessToken, sessionId, fid, member_id: memberId, fileUrl, groupId, success, error } = request
  if (!accessToken && !sessionId) return refuse({ error })
  const query = {
    accessToken,
    sessionId,
    fid,
    memberId,
    fileUrl,
    groupId: groupId || 0,
    fromType: 'pc',
    language: vuexBridge.getLanguage().id,
    business_tenant_id: businessTenant(request),
  }
  const ask = (address?: string) =>
    address
      ? call.get(address, {}, settingsOf(request))
      : call.get('/ombra-apcom-file/rest/v1/edit/url/', query, settingsOf(request))
  return answer(untilReady(ask, clock), { success, error }, ({ fileAcl, editUrl, fileInfo }) => ({
    fileAcl,
    editUrl,
    fileInfo,
    url: onlineEditPage(request),
  }))
}

/** What the user may do with a file. */
export const getFileUserAuth = ({
  accessToken,
  memberId,
  fid,
  success,
  error,
  ...scope
}: CloudFileScope & { accessToken?: string; memberId?: string; fid: string } & Callbacks<FileRights>) =>
  answer(
    call.get<FileRights>(
      '/ombra-apcom-file/rest/v1/userAuth/file/',
      { accessToken, memberId, fid, business_tenant_id: businessTenant(scope) },
      settingsOf(scope),
    ),
    { success, error },
    asItIs,
  )

/** The record of a shared file. */
export const getShareInfo = ({
  accessToken,
  shareCode,
  ...callbacks
}: { accessToken?: string; shareCode: string } & Callbacks<Record<string, unknown>>) =>
  answer(
    call.get<Record<string, unknown>>(`/sorrel-ec-file/rest/share/${encodeURIComponent(shareCode)}`, {
      token: accessToken,
      business_tenant_id: personalTenant,
    }),
    callbacks,
    share => {
      const domain = textOf(share?.domainUrl)
      if (isWebAddress(domain)) shareDomains.add(domain)
      return share
    },
  )
