import { call } from './call'
import { getClientInfo } from './clientInfo'
import { type Id, ofEntity } from './requestParts'
import type { BoundFile, SyncReply, UploadRecord } from './uploadRecords'

const sync = '/sorrel-ec-file/rest/v3/pc/local/sync/up'

async function device() {
  const { mac, hostname } = await getClientInfo()
  return { deviceId: mac, deviceName: hostname }
}

/** The name without its extension; folders have none, whatever their name looks like, nor has "dot.". */
const titleOf = ({ name, extension }: Pick<UploadRecord, 'name' | 'extension'>) =>
  extension === 'folder' || !extension ? name : name.slice(0, name.lastIndexOf('.'))

/** A file that the cloud has already becomes a new version of it. */
function versionOf({ fid, bindInfo }: UploadRecord) {
  const isNewVersion = Boolean(fid || bindInfo.uploadNewVersion)
  return {
    step: isNewVersion ? 'uploadNewVersion/file' : 'upload/file',
    version: isNewVersion ? { fid, lastCloudVersionId: bindInfo.cloudVersionId } : {},
  }
}

export async function checkFileValidate(record: UploadRecord) {
  const { extension, size, bid, parentPath, parentNamePath, bindInfo, rootId } = record
  const { step, version } = versionOf(record)
  const { deviceId } = await device()
  const body = {
    fileName: titleOf(record),
    fileExt: extension,
    fileSize: size,
    bid,
    parentPath,
    parentNamePath,
    rootFid: bindInfo.rootFid,
    deviceId,
    conflictPolicy: bindInfo.conflictPolicy,
    syncId: rootId,
    ...version,
  }
  return call.post<SyncReply & { deletedBidList?: string[] }>(`${sync}/${step}/check`, body)
}

export async function bindSyncedFile(record: UploadRecord) {
  const { onlineFile, mergeRes, bindInfo } = record
  const stored = onlineFile ?? mergeRes
  const { step, version } = versionOf(record)
  const body = {
    fileExt: record.extension,
    fileName: onlineFile?.fileName ?? record.name,
    fileId: stored?.id,
    filePath: stored?.fileKey,
    fileSize: stored?.fileSize,
    bid: record.bid,
    businessId: record.businessId,
    businessType: 'sorrel-ec-file',
    parentPath: record.parentPath,
    parentNamePath: record.parentNamePath,
    conflictPolicy: bindInfo.conflictPolicy,
    rootFid: bindInfo.rootFid,
    syncId: record.rootId,
    ...(await device()),
    localFileIdentity: record.uniqueId,
    localFilePath: record.path,
    ...version,
  }
  return call.post<BoundFile>(`${sync}/${step}/bind`, body, {
    tenantId: bindInfo.ytenantId,
    ...ofEntity(bindInfo),
    params: { fromDevice: 'pc' },
  })
}

/** A folder of this computer and its place in the cloud. */
interface SyncedFolder {
  bid: string
  fileName: string
  dataFrom?: number
  fileId: string
  yorgId?: Id
  localFileIdentity?: string
  localFilePath: string
}

type SyncedItem = Omit<UploadRecord, 'bindInfo'>

/** Keeps folders of the cloud like those of this computer. */
export const folderSync = {
  async syncUpInit({ fileId, ...folder }: SyncedFolder) {
    const body = { ...folder, syncId: fileId, ...(await device()) }
    return call.post<SyncReply & { parentPath?: string }>(`${sync}/init`, body)
  },

  async syncCreateFolder(record: SyncedItem, rootFid: string) {
    const { bid, parentPath, parentNamePath, name, rootId, uniqueId, path } = record
    return call.post<SyncReply>(`${sync}/create/folder`, {
      bid,
      rootFid,
      parentPath,
      parentNamePath,
      fileName: name,
      syncId: rootId,
      ...(await device()),
      localFileIdentity: uniqueId,
      localFilePath: path,
    })
  },

  async syncRenameFolder(record: UploadRecord) {
    const { fid, bid, extension, parentPath, parentNamePath, rootId, bindInfo } = record
    return call.post<SyncReply>(`${sync}/rename`, {
      fid,
      bid,
      fileName: titleOf(record),
      fileExt: extension,
      parentPath,
      parentNamePath,
      rootFid: bindInfo.rootFid,
      syncId: rootId,
      ...(await device()),
    })
  },

  cancelSyncFile: ({ fileId }: { fileId: string }) => call.post(`${sync}/cancel`, { syncId: fileId }),
}
