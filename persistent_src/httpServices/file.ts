import type { CopiedFile } from '#common/actions/files'
import { YesNo } from '#common/constants'
import { vuexBridge } from '#common/vuexBridge'
import { isWebAddress, joinAddress } from './address'
import { call } from './call'
import { apiDomains, resolveUrlWithDomains } from './domains'
import { fileUpload } from './fileUpload'
import { folderSync } from './folderSync'
import { type Id, type EntityScope, type TenantScope, ofEntity } from './requestParts'
import { ContentTypes, contentTypeHeader } from './requestBody'
import { ServiceError } from './serviceError'

export interface LibraryConfig {
  /** The extensions that may be uploaded; none allows all. */
  whiteList?: string[]
  summarySupportedFileType?: string[]
  summaryFileSizeLimit?: number
}

export interface LibraryFile {
  fid: string
  fileName: string
  fileExt?: string
  fileSize?: number | string
  /** "2" is a folder. */
  dataType?: string
  ytenantId?: string
}

/** Where a file can be fetched. */
export interface FileAddress {
  path: string
  fileExt?: string
}

export interface LibraryPlace {
  targetBid: string
  targetDataFrom: number | string
  targetGroupId?: string
  targetYorgId?: string
  fromYtenantId?: string
}

/** A file of a chat. One that the file service does not know has an address alone. */
export interface ChatFile {
  fid?: string
  path?: string
  name?: string
  /** Its extension. */
  type?: string
  size?: number
}

/** What the user may do with a file. */
export interface FilePowers {
  powers?: number[]
  sensitiveFlag?: unknown
  copyProtectionFlag?: unknown
  downloadProtectionFlag?: unknown
}

interface FilePowersQuery extends EntityScope {
  /** Ids, joined by commas. */
  fids: string
  /** The space that the files belong to. */
  qz_id?: Id
  powers: number
  token?: string
  sign?: string
}

interface FileInfoQuery extends EntityScope {
  /** The data centre that has the file, when it is not the tenant's. */
  dataCenterHost?: string
  versionId?: string
  pid?: string
  extend?: object
  ytenantId?: string
}

/** The address of a path at one data centre, whatever the tenant's own is. */
function atDataCentre(path: string, host = '') {
  if (!URL.canParse(host) || !isWebAddress(host)) return { address: path }
  const { origin } = new URL(host)
  const found = resolveUrlWithDomains(path, '', origin, { multidata: apiDomains.multidata })
  const isRouted = typeof found === 'string' && isWebAddress(found)
  return { address: isRouted ? found : joinAddress(origin, path), notMultiple: true }
}

const library = {
  getLibraryConfig: () => call.get<LibraryConfig>('/sorrel-ec-file/rest/v3/pc/config/librarySetting'),

  duplicateNameCheck: ({
    fileList,
    dataFrom,
    bid,
    yorgId,
    groupId,
    ytenantId,
  }: {
    fileList: { name: string }[]
    dataFrom?: number | string
    bid?: Id
    yorgId?: Id
    groupId?: string
    ytenantId?: string
  }) =>
    call.post<{
      checkResult?: {
        fileName: string
        duplicateFlag?: boolean
        canCoverNewVersionFlag?: boolean
        fid?: string
      }[]
    }>(
      '/sorrel-ec-file/rest/v3/pc/file/duplicateNameCheck',
      {
        dataFrom,
        bid,
        yorgId: yorgId || '0',
        groupId,
        fileNameList: fileList.map(({ name }) => name).filter(name => name.includes('.')),
      },
      { tenantId: ytenantId },
    ),

  /** Folder → what lies in it. The ids are joined by commas. */
  getFileInfoByBids: ({
    bids,
    ytenantId,
    topFlag = '',
    extend,
  }: {
    bids: string
    ytenantId?: string
    topFlag?: 1 | ''
    extend?: object
  }) =>
    call.get<Record<string, LibraryFile[]>>(
      '/sorrel-ec-file/rest/pc/doc/download/info',
      { bids, topFlag, ...extend },
      { tenantId: ytenantId },
    ),

  getFileInfoByFids: (fids: string, token?: string, tenantId?: string) =>
    call.get<Record<string, LibraryFile>>(
      '/sorrel-ec-file/rest/pc/doc/detail',
      { token, fids },
      { tenantId },
    ),

  /** File → its addresses, the best one first. */
  getListFileInfo(fids: string[], query: FileInfoQuery = {}) {
    const { dataCenterHost, versionId, pid, extend, ytenantId } = query
    const isOldVersion = Boolean(versionId)
    const { address, notMultiple } = atDataCentre(
      `/sorrel-ec-file/rest/pc/doc/${isOldVersion ? 'versionInfo' : 'info'}`,
      dataCenterHost,
    )
    const scope = { tenantId: ytenantId, notMultiple: notMultiple ?? ofEntity(query).notMultiple }
    return isOldVersion
      ? call.post<Record<string, FileAddress[]>>(
          address,
          { fid: fids[0], versionId, pid, ...extend },
          { ...scope, headers: { [contentTypeHeader]: ContentTypes.FORM } },
        )
      : call.post<Record<string, FileAddress[]>>(address, fids, { ...scope, params: { pid, ...extend } })
  },

  /** File → what the user may do with it. Personal files are always free. */
  async batchGetPowersByFids({ entityType, fids, qz_id: qzid = '', token = '', ...query }: FilePowersQuery) {
    if (Number(entityType) === YesNo.YES) {
      return Object.fromEntries(fids.split(',').map(fid => [fid, { powers: [query.powers] }])) as Record<
        string,
        FilePowers
      >
    }
    if (!fids || !qzid) return new ServiceError({ code: 'ERR_REQUEST', message: '参数错误' })
    const { powers, sign } = query
    const tenantId = vuexBridge.getTenantIdBySpaceId(qzid)
    return call.get<Record<string, FilePowers>>(
      '/sorrel-ec-file/rest/pc/doc/batchGetPowersByFids/new',
      // the service takes the token with this ending here
      { qzid, fids, powers, token: `${token}1`, sign, business_tenant_id: tenantId || undefined },
      { tenantId },
    )
  },

  /** Copies files for a conversation, so that its members may open them. */
  forwardFile(body: { fids: string[]; [field: string]: unknown }) {
    const { token, sign } = vuexBridge.getLogonUser() ?? {}
    return call.post<{ fromFidData?: Record<string, CopiedFile> }>(
      '/sorrel-ec-file/rest/file/op/forwardFile',
      { ...body, business_tenant_id: 'ec_social' },
      { params: { token, sign }, notMultiple: true },
    )
  },

  transferToLibrary(
    { targetBid, targetDataFrom, targetGroupId, targetYorgId, fromYtenantId }: LibraryPlace,
    files: ChatFile[],
  ) {
    const unknown = files.filter(({ fid }) => !fid)
    return call.post(
      '/sorrel-ec-file/rest/v3/file/batchTransferToLibrary',
      {
        targetBid,
        targetDataFrom,
        targetGroupId,
        targetYorgId,
        fromYtenantId: fromYtenantId ?? 'ec_social',
        fidList: files.flatMap(({ fid }) => fid || []),
        fileList: unknown.length
          ? unknown.map(({ path, name, type, size }) => ({
              filePath: path,
              fileName: name,
              fileExt: type,
              fileSize: size,
            }))
          : undefined,
      },
      { tenantId: fromYtenantId },
    )
  },

  getGroupTemplateList: ({ tenantId }: TenantScope) =>
    call.get<{ templateList?: { id: string; name: string; fileExt: string }[] }>(
      '/sorrel-ec-file/rest/v3/pc/config/templateList',
      {},
      { tenantId },
    ),

  createFolder: (body: TenantScope & { name: string; [field: string]: unknown }) =>
    call.post<{ fid: string }>('/sorrel-ec-file/rest/v3/pc/file/folder/create', body, {
      tenantId: body.tenantId,
    }),

  createNewFile: (body: TenantScope & { fileName: string; [field: string]: unknown }) =>
    call.post<{ fid: string }>('/sorrel-ec-file/rest/v3/pc/file/createNewFile', body, {
      tenantId: body.tenantId,
    }),

  /** The agent that sums files up. */
  queryAssistantStaffId: ({ ytenantId }: { ytenantId?: string }) =>
    call.get<{ assistantStaffId: string }>(
      '/sorrel-ec-file/rest/v3/pc/file/summary/queryAssistantStaffId',
      { ytenantId },
      { tenantId: ytenantId },
    ),

  /** The page that shows a folder of the library. */
  getLibraryViewByFid: ({ fid, tenantId }: TenantScope & { fid: string }) =>
    call.get<{ webUrl: string }>('/sorrel-ec-file/rest/v3/pc/jump/url', { fid, tenantId }),
}

export const file = { ...library, ...fileUpload, ...folderSync }
