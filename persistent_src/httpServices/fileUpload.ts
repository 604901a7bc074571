import { appConfig } from '#common/appConfig'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { joinAddress } from './address'
import { call } from './call'
import { fromCooperationGroup, resolveImFileSource } from './chatFileSource'
import { resolveServiceUrl } from './domains'
import { bindSyncedFile, checkFileValidate } from './folderSync'
import type { FullResponse } from './plainHttp'
import { type EntityScope, type TenantScope, ofEntity } from './requestParts'
import { isError } from './serviceError'
import type { BoundFile, StoredFile, UploadRecord, UploadTarget } from './uploadRecords'

const fromDevice = 'pc'
const businessType = 'sorrel-ec-file'
const storage = '/ombra-apcom-file/rest/pc/file'

/** Uploads are made for the target's tenant; social entities have none. */
const scopeOf = ({ ytenantId, entityType }: UploadTarget) => ({
  tenantId: ytenantId,
  ...ofEntity({ entityType }),
})
const isSocial = (target: UploadTarget) => ofEntity(target).notMultiple
const businessTenantOf = (target: UploadTarget) => (isSocial(target) ? '' : target.ytenantId)

function bindChatFile(record: UploadRecord, fileInfoDTO: object) {
  const { bindInfo } = record
  const { entityType, ytenantId, dirId } = bindInfo
  const body = {
    entityType,
    ...resolveImFileSource(bindInfo),
    listType: 2,
    dirId: dirId || 0,
    orgId: 0,
    ytenantId: isSocial(bindInfo) ? 'ec_social' : ytenantId,
    fileInfoDTO,
  }
  return call.post<BoundFile>('/sorrel-ec-file/rest/pc/doc/bindIm', body, {
    ...scopeOf(bindInfo),
    params: { fromDevice },
  })
}

function bindLibraryFile({ bindInfo, relativePath = '', taskId, fid }: UploadRecord, fileInfoDTO: object) {
  const body = { fileInfoDTO, localPath: `/${relativePath}`, taskId, fid, ...bindInfo }
  return call.post<BoundFile>('/sorrel-ec-file/rest/pc/doc/bind', body, {
    ...scopeOf(bindInfo),
    params: { fromDevice },
  })
}

const genEmptyFile = ({ bindInfo, relativePath = '', taskId }: UploadRecord) => {
  const { dataFrom, dirId, orgId, ytenantId, groupId, fromId } = bindInfo
  return call.post(
    '/sorrel-ec-file/rest/v3/pc/file/upload/emptyDir',
    {
      dataFrom,
      bid: dirId,
      yorgId: String(orgId || 0),
      ytenantId,
      groupId,
      fromId,
      localPath: `/${relativePath}`,
      taskId,
    },
    { tenantId: ytenantId },
  )
}

/** The steps of an upload, in the order in which they happen. */
export const fileUpload = {
  getUploadTaskId: ({ ytenantId }: { ytenantId?: string }) =>
    call.get<{ taskId: string }>(
      '/sorrel-ec-file/rest/pc/doc/taskId',
      { token: vuexBridge.getLogonUser()?.token, business_tenant_id: ytenantId },
      { tenantId: ytenantId },
    ),

  /** "true": the bytes of an upload go to the storage itself. */
  getDirectBucket: ({ tenantId, entityType }: TenantScope & EntityScope = {}) =>
    call.get<{ directBucket: string }>(`${storage}/config`, {}, { tenantId, ...ofEntity({ entityType }) }),

  getBucketFlag: ({ tenantId, entityType }: TenantScope & EntityScope = {}) =>
    call.get<{ privateBucketFlag: boolean }>(
      '/sorrel-ec-file/rest/v3/config/getBucketFlag',
      {},
      { tenantId, ...ofEntity({ entityType }) },
    ),

  checkFileValidate,

  /** The whole response: its `Date` tells how long the addresses are good. */
  getUploadURL({ bindInfo, businessId, name, extension, chunks }: UploadRecord) {
    const isChat = bindInfo.sourceType === 'IM'
    const { fromType, groupId } = isChat ? resolveImFileSource(bindInfo) : {}
    const body = {
      businessType,
      businessId,
      fileName: name,
      // the service counts the bytes itself
      fileSize: 1,
      fileSuffix: extension,
      chunks,
      businessTenantId: businessTenantOf(bindInfo),
      usePrivateBucket: bindInfo.privateBucketFlag ?? true,
      fromType,
      groupId,
    }
    return call.post<
      FullResponse<{ code: number; message?: string; data?: { cacheId: string; ciphertext: string } }>
    >(`${storage}/createFileUploadTask`, body, {
      ...scopeOf(bindInfo),
      params: { authId: bindInfo.authId || 'publicService', fromDevice },
      option: { fullData: true },
    })
  },

  /** A fresh address for a part; `ciphertext` is a JSON text with its `url`. */
  getMultipleChunkURL: ({ bindInfo, cacheId, uploadId, chunkIndex }: UploadRecord) =>
    call.get<{ ciphertext: string }>(
      `${storage}/${cacheId}/${uploadId}/${chunkIndex}/queryMultipartUrl`,
      {},
      scopeOf(bindInfo),
    ),

  /** What goes to the file service when the bytes do not go to the storage itself. */
  getUnDirectUploadData({ bindInfo, businessId = '', name }: UploadRecord, file: Blob) {
    const isChat = bindInfo.sourceType === 'IM'
    const { fromType } = isChat ? resolveImFileSource(bindInfo) : {}
    const formData = new FormData()
    formData.append('businessType', businessType)
    formData.append('businessId', businessId)
    formData.append('businessTenantId', businessTenantOf(bindInfo) ?? '')
    formData.append('usePrivateBucket', String(bindInfo.privateBucketFlag ?? true))
    formData.append('file', file, name)
    formData.append('isCooperateGroup', String(fromType === fromCooperationGroup))
    if (fromType) formData.append('fromType', String(fromType))
    const address = joinAddress(appConfig.dovHost, `${storage}/upload`)
    const isRouted = !isChat || Number(bindInfo.entityType) === 1
    return { formData, url: isRouted ? resolveServiceUrl(address, bindInfo.ytenantId) : address }
  },

  mergeFile: ({ bindInfo, cacheId, uploadId }: UploadRecord) =>
    call.get(
      `${storage}/${cacheId}/${uploadId}/mergeMultipartFile`,
      { authId: bindInfo.authId, fromDevice },
      scopeOf(bindInfo),
    ),

  async saveFileUploadBusiness(cacheId: string, { bindInfo }: UploadRecord) {
    const reply = await call.post<StoredFile[] | { data?: StoredFile[] }>(
      `${storage}/saveFileUploadBusiness`,
      { cacheId, businessTenantId: businessTenantOf(bindInfo) },
      { ...scopeOf(bindInfo), params: { authId: bindInfo.authId, fromDevice } },
    )
    return Array.isArray(reply) ? { data: reply } : reply
  },

  /** Puts a stored file where it belongs. */
  bindFile(record: UploadRecord) {
    if (record.bindInfo.sourceType === 'SYNC') return bindSyncedFile(record)
    const { onlineFile, mergeRes, name, extension } = record
    const { id, fileKey, fileSize } = onlineFile ?? mergeRes ?? {}
    const fileInfoDTO = {
      fileExt: extension,
      fileName: onlineFile?.name ?? name,
      fileId: id,
      filePath: fileKey,
      fileSize,
    }
    const bind = record.bindInfo.sourceType === 'IM' ? bindChatFile : bindLibraryFile
    return bind(record, fileInfoDTO)
  },

  resolveImFileSource,
  genEmptyFile,

  /** Makes the empty folders of an upload; those above them come into being with them. Answers with those that failed. */
  async setQueueEmptyFiles<Folder extends UploadRecord>(records: Folder[]) {
    const paths = records.map(({ relativePath }) => String(relativePath))
    const deepest = records.filter(
      ({ relativePath }) => !paths.some(path => path.startsWith(`${relativePath}/`)),
    )
    const failures: { record: Folder; message: string }[] = []
    for (const record of deepest) {
      const reply = await genEmptyFile(record)
      if (!isError(reply)) continue
      const { message } = reply
      logger.error({ message: '创建空文件夹失败', extra: { message } })
      failures.push({ record, message })
    }
    return failures
  },
}
