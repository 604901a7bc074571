import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { storedValues } from '#common/storage'
import { file } from './file'
import { init } from './hooks'
import { describeRequests, startService } from './testing/registryTable'
import type { UploadRecord, UploadTarget } from './uploadRecords'

const other = { tenant: 'other' }
const tenantId = 'other'
const ytenantId = 'other'
const library = '/sorrel-ec-file/rest'
const storage = '/ombra-apcom-file/rest/pc/file'
const sync = '/sorrel-ec-file/rest/v3/pc/local/sync/up'
const device = { deviceId: 'aa:bb', deviceName: 'desk' }
storedValues.clientInfo({ mac: 'aa:bb', hostname: 'desk', osversion: '', osname: '' })

const stored = { id: 's', name: 'plan.txt', fileName: 'plan', fileKey: 'k', fileSize: 9 }
const fileInfoDTO = { fileExt: 'txt', fileName: 'plan.txt', fileId: 's', filePath: 'k', fileSize: 9 }
const target: UploadTarget = { sourceType: 'library', ytenantId, authId: 'a', dirId: 3, groupId: '5' }
const record: UploadRecord = {
  name: 'plan.v1.txt',
  extension: 'txt',
  size: 9,
  path: '/home/plan.v1.txt',
  relativePath: 'docs/plan.v1.txt',
  bindInfo: target,
  taskId: 't',
  businessId: 'b',
  cacheId: 'c',
  uploadId: 'u',
  chunkIndex: 2,
  onlineFile: stored,
}
const synced: UploadRecord = {
  ...record,
  bindInfo: { sourceType: 'SYNC', conflictPolicy: 4, rootFid: 'r', cloudVersionId: 'v3' },
  bid: 'f',
  rootId: 'root',
  uniqueId: '1-2',
  parentPath: 'r,f',
  parentNamePath: 'docs',
}
const syncedPlace = { bid: 'f', parentPath: 'r,f', parentNamePath: 'docs', rootFid: 'r' }
const picture = new File(['picture'], 'old.png')

describe('requests', () =>
  describeRequests(file, {
    getLibraryConfig: [[], `GET ${library}/v3/pc/config/librarySetting`],
    duplicateNameCheck: [
      [{ fileList: [{ name: 'a.txt' }, { name: 'folder' }], dataFrom: 2, bid: 3, groupId: '5', ytenantId }],
      `POST ${library}/v3/pc/file/duplicateNameCheck`,
      { ...other, body: { dataFrom: 2, bid: 3, yorgId: '0', groupId: '5', fileNameList: ['a.txt'] } },
    ],
    getFileInfoByBids: [
      [{ bids: '3,4', ytenantId, topFlag: 1, extend: { share: 's' } }],
      `GET ${library}/pc/doc/download/info?bids=3,4&topFlag=1&share=s`,
      other,
    ],
    getFileInfoByFids: [['a', 't', tenantId], `GET ${library}/pc/doc/detail?token=t&fids=a`, other],
    getListFileInfo: [
      [['a', 'b'], { pid: 'p', extend: { share: 's' }, ytenantId }],
      `POST ${library}/pc/doc/info?pid=p&share=s`,
      { ...other, body: ['a', 'b'] },
    ],
    batchGetPowersByFids: [
      [{ fids: 'a,b', qz_id: 'space', powers: 2, token: 't', sign: 's', entityType: 1 }],
      `GET ${library}/pc/doc/batchGetPowersByFids/new?qzid=space&fids=a,b&powers=2&token=t1&sign=s`,
    ],
    transferToLibrary: [
      [
        { targetBid: '3', targetDataFrom: 2, fromYtenantId: 'other' },
        [{ fid: 'a' }, { path: 'https://x/b.txt', name: 'b.txt', type: 'txt', size: 9 }],
      ],
      `POST ${library}/v3/file/batchTransferToLibrary`,
      {
        ...other,
        body: {
          targetBid: '3',
          targetDataFrom: 2,
          fromYtenantId: 'other',
          fidList: ['a'],
          fileList: [{ filePath: 'https://x/b.txt', fileName: 'b.txt', fileExt: 'txt', fileSize: 9 }],
        },
      },
    ],
    getGroupTemplateList: [[{ tenantId }], `GET ${library}/v3/pc/config/templateList`, other],
    createFolder: [
      [{ tenantId, name: 'docs', bid: 3 }],
      `POST ${library}/v3/pc/file/folder/create`,
      { ...other, body: { tenantId, name: 'docs', bid: 3 } },
    ],
    createNewFile: [
      [{ tenantId, fileName: 'plan' }],
      `POST ${library}/v3/pc/file/createNewFile`,
      { ...other, body: { tenantId, fileName: 'plan' } },
    ],
    queryAssistantStaffId: [
      [{ ytenantId }],
      `GET ${library}/v3/pc/file/summary/queryAssistantStaffId?ytenantId=other`,
      other,
    ],
    getLibraryViewByFid: [
      [{ fid: 'a', tenantId: 'home' }],
      `GET ${library}/v3/pc/jump/url?fid=a&tenantId=home`,
    ],

    getUploadTaskId: [
      [{ ytenantId }],
      `GET ${library}/pc/doc/taskId?token=token&business_tenant_id=other`,
      other,
    ],
    getDirectBucket: [[{ tenantId, entityType: 2 }], `portal GET ${storage}/config`, other],
    getBucketFlag: [[{ tenantId, entityType: 1 }], `GET ${library}/v3/config/getBucketFlag`, other],
    getUploadURL: [
      [{ ...record, chunks: 2 }],
      `POST ${storage}/createFileUploadTask?authId=a&fromDevice=pc`,
      {
        ...other,
        body: {
          businessType: 'sorrel-ec-file',
          businessId: 'b',
          fileName: 'plan.v1.txt',
          fileSize: 1,
          fileSuffix: 'txt',
          chunks: 2,
          businessTenantId: 'other',
          usePrivateBucket: true,
        },
        failed: expect.anything(),
      },
    ],
    getMultipleChunkURL: [[record], `GET ${storage}/c/u/2/queryMultipartUrl`, other],
    getUnDirectUploadData: [[record, picture], 'nothing'],
    mergeFile: [[record], `GET ${storage}/c/u/mergeMultipartFile?authId=a&fromDevice=pc`, other],
    saveFileUploadBusiness: [
      ['c', { ...record, bindInfo: { ...target, entityType: 2 } }],
      `portal POST ${storage}/saveFileUploadBusiness?authId=a&fromDevice=pc`,
      { ...other, body: { cacheId: 'c', businessTenantId: '' } },
    ],
    bindFile: [
      [record],
      `POST ${library}/pc/doc/bind?fromDevice=pc`,
      { ...other, body: { fileInfoDTO, localPath: '/docs/plan.v1.txt', taskId: 't', ...target } },
    ],
    resolveImFileSource: [[{ type: 'chat', to: '7' }], 'nothing'],
    genEmptyFile: [
      [{ ...record, relativePath: 'docs' }],
      `POST ${library}/v3/pc/file/upload/emptyDir`,
      { ...other, body: { bid: 3, yorgId: '0', ytenantId, groupId: '5', localPath: '/docs', taskId: 't' } },
    ],
    setQueueEmptyFiles: [
      [
        [
          { ...record, relativePath: 'docs/old' },
          { ...record, relativePath: 'docs' },
        ],
      ],
      `POST ${library}/v3/pc/file/upload/emptyDir`,
      {
        ...other,
        body: { bid: 3, yorgId: '0', ytenantId, groupId: '5', localPath: '/docs/old', taskId: 't' },
        failed: [{ record: { ...record, relativePath: 'docs/old' }, message: expect.any(String) }],
      },
    ],

    checkFileValidate: [
      [synced],
      `POST ${sync}/upload/file/check`,
      {
        body: {
          fileName: 'plan.v1',
          fileExt: 'txt',
          fileSize: 9,
          ...syncedPlace,
          deviceId: 'aa:bb',
          conflictPolicy: 4,
          syncId: 'root',
        },
      },
    ],
    syncUpInit: [
      [{ bid: 'f', fileName: 'docs', dataFrom: 2, fileId: 'root', yorgId: '0', localFilePath: '/home/docs' }],
      `POST ${sync}/init`,
      {
        body: {
          bid: 'f',
          fileName: 'docs',
          dataFrom: 2,
          syncId: 'root',
          yorgId: '0',
          localFilePath: '/home/docs',
          ...device,
        },
      },
    ],
    syncCreateFolder: [
      [{ ...synced, name: 'old' }, 'r'],
      `POST ${sync}/create/folder`,
      {
        body: {
          ...syncedPlace,
          fileName: 'old',
          syncId: 'root',
          ...device,
          localFileIdentity: '1-2',
          localFilePath: '/home/plan.v1.txt',
        },
      },
    ],
    syncRenameFolder: [
      [{ ...synced, fid: 'x', name: 'release 1.2', extension: 'folder' }],
      `POST ${sync}/rename`,
      {
        body: {
          fid: 'x',
          fileName: 'release 1.2',
          fileExt: 'folder',
          ...syncedPlace,
          syncId: 'root',
          ...device,
        },
      },
    ],
    cancelSyncFile: [[{ fileId: 'root' }], `POST ${sync}/cancel`, { body: { syncId: 'root' } }],
  }))

describe('details', () => {
  let service: Awaited<ReturnType<typeof startService>>
  beforeAll(async () => {
    service = await startService()
    init({
      onTokenExpired: () => {},
      toast: () => {},
      known: {
        findGroup: id =>
          ({
            p: { kind: 'project' as const, businessId: 'business' },
            i: { kind: 'inner' as const, gid: '5' },
            c: { kind: 'cooperation' as const },
          })[id],
        findVltUserId: () => undefined,
        keepVltUserIds: () => {},
      },
    })
  })
  afterAll(() => service.stop())

  it.each([
    ['a person', { type: 'chat', to: '7' }, { qzId: 0, fromId: '7', fromType: 91, dataFrom: 0 }],
    ['a project group', { to: 'p' }, { qzId: 11, fromId: 'business', fromType: 280, dataFrom: 4 }],
    ['an inner group', { type: 'groupchat', to: 'i' }, { qzId: 11, fromId: 0, dataFrom: 2, groupId: '5' }],
    ['a cooperation group', { to: 'c' }, { qzId: 0, fromId: 0, fromType: 92, dataFrom: 0, talkId: 'c' }],
    [
      'an unknown group',
      { type: 'groupchat', to: 'x' },
      { qzId: 0, fromId: 0, fromType: 92, dataFrom: 0, talkId: 'x' },
    ],
    ['a robot', { to: 'claw_9_x' }, { qzId: 0, fromId: '9', fromType: 91, dataFrom: 0 }],
    ['anything else', { to: 'file' }, { qzId: 11, fromId: 0, dataFrom: 0 }],
  ])('names the conversation of a file for %s', (_, bind, source) =>
    expect(file.resolveImFileSource({ ...bind, qzId: 11 })).toEqual(source),
  )

  it('binds files of chats, and new versions of synced ones', async () => {
    const chat: UploadTarget = { sourceType: 'IM', entityType: 2, type: 'groupchat', to: 'c', ytenantId }
    await service.expectRequest(
      () => file.bindFile({ ...record, bindInfo: chat }),
      `portal POST ${library}/pc/doc/bindIm?fromDevice=pc`,
      {
        ...other,
        body: {
          entityType: 2,
          qzId: 0,
          fromId: 0,
          fromType: 92,
          dataFrom: 0,
          talkId: 'c',
          listType: 2,
          dirId: 0,
          orgId: 0,
          ytenantId: 'ec_social',
          fileInfoDTO,
        },
      },
    )
    const { onlineFile: _, ...multipart } = synced
    await service.expectRequest(
      () => file.bindFile({ ...multipart, fid: 'x', mergeRes: stored }),
      `POST ${sync}/uploadNewVersion/file/bind?fromDevice=pc`,
      {
        body: {
          fileExt: 'txt',
          fileName: 'plan.v1.txt',
          fileId: 's',
          filePath: 'k',
          fileSize: 9,
          ...syncedPlace,
          businessId: 'b',
          businessType: 'sorrel-ec-file',
          conflictPolicy: 4,
          syncId: 'root',
          ...device,
          localFileIdentity: '1-2',
          localFilePath: '/home/plan.v1.txt',
          fid: 'x',
          lastCloudVersionId: 'v3',
        },
      },
    )
  })

  it('prepares uploads that go through the file service', () => {
    const chat: UploadTarget = { sourceType: 'IM', entityType: 2, type: 'groupchat', to: 'c', ytenantId }
    const common = { businessType: 'sorrel-ec-file', businessId: 'b', usePrivateBucket: 'true' }
    const fieldsOf = (bindInfo: UploadTarget) => {
      const { formData, url } = file.getUnDirectUploadData({ ...record, bindInfo }, picture)
      const fields = [...formData].map(([name, value]) => [name, value instanceof File ? value.name : value])
      return { url: url.replace(service.url, ''), fields: Object.fromEntries(fields) }
    }
    expect(fieldsOf(target)).toEqual({
      url: `/other${storage}/upload`,
      fields: { ...common, businessTenantId: 'other', file: 'plan.v1.txt', isCooperateGroup: 'false' },
    })
    expect(fieldsOf(chat)).toEqual({
      url: `${storage}/upload`,
      fields: {
        ...common,
        businessTenantId: '',
        file: 'plan.v1.txt',
        isCooperateGroup: 'true',
        fromType: '92',
      },
    })
  })

  it('finds an old version where the file lies, not at its tenant', () =>
    service.expectRequest(
      () => file.getListFileInfo(['a'], { dataCenterHost: `${service.url}/page`, versionId: 'v', ytenantId }),
      `portal POST ${library}/pc/doc/versionInfo`,
      {
        ...other,
        body: { fid: 'a', versionId: 'v' },
        headers: { 'content-type': 'application/x-www-form-urlencoded' },
      },
    ))

  it.each([[[stored]], [{ data: [stored] }]])('gives a saved file as a list', async data => {
    service.say({ code: 0, data })
    expect(await file.saveFileUploadBusiness('c', record)).toEqual({ data: [stored] })
  })
})
