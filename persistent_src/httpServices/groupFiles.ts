import { call } from './call'
import { filled } from './requestParts'

interface GroupFileFilter {
  /** Kinds, joined by commas. */
  fileExtTypeList: string
  groupId: string
  highlightLength?: number
  /** 2 internal groups, 4 project groups. */
  fileFrom: number
  parentId?: string
  tenantIdOfGroup?: string
  /** Epoch seconds. */
  startTime?: number | string
  endTime?: number | string
  /** Ids of uploaders, joined by commas. */
  creatorList?: string
}

/** A file or folder of a group's library. Found ones have `em` tags in their titles. */
export interface GroupFile {
  fid: string
  id?: string
  title: string
  fileExt?: string
  /** 2 is a folder. */
  dataType?: number
  size?: string
  longFileSize?: number
  creator?: string
  [field: string]: unknown
}

const queryOf = ({ startTime, endTime, creatorList, ...query }: GroupFileFilter) => ({
  ...query,
  ...filled({ startTime, endTime, creatorList }),
})

export const groupFiles = {
  getGroupFileList: (request: GroupFileFilter & { sort?: number; page: number; count: number }) =>
    call.get<{ list?: GroupFile[]; total?: number }>(
      '/sorrel-ec-file/rest/v3/pc/group/file/list',
      queryOf(request),
      { signed: true, tenantId: request.tenantIdOfGroup },
    ),

  /** `dirLocationFlag` 2 searches inside the folder `parentId`. */
  searchGroupFile: ({
    parentId,
    ...request
  }: GroupFileFilter & { keyword: string; dirLocationFlag: number }) =>
    call.get<{ list?: GroupFile[] }>(
      '/sorrel-ec-file/rest/v3/pc/search/group',
      { ...queryOf(request), ...(request.dirLocationFlag === 2 && { parentId }) },
      { signed: true, tenantId: request.tenantIdOfGroup },
    ),

  /** The records that a search left short, in the order asked. */
  searchGroupFileDetails: (body: { fidList: string[]; tenantIdOfGroup?: string }) =>
    call.post<{ list?: GroupFile[] }>('/sorrel-ec-file/rest/v3/pc/search/group/next', body, {
      signed: true,
      tenantId: body.tenantIdOfGroup,
    }),
}
