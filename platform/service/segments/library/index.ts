/*
 * Puts the routes under /sorrel-ec-file together: three small answers given here, and the route
 * tables of the neighbouring modules. A query for summaries leaves out files that the member may
 * not preview, without an error, so its answer can be shorter than the list asked for.
 */
import { staffIdOf } from '#common/ids'
import { assistantId } from '../../company/conversations'
import { portal } from '../../http/routes'
import { readableTypes } from '../../library/summaries'
import { fileRoutes, rightsOn } from './files'
import { folderSyncRoutes } from './folderSync'
import { pageRoutes } from '../libraryPage/routes'
import { listRoutes } from './lists'
import { rightsRoutes } from './rights'
import { uploadRoutes } from './uploads'

/**
 * In bytes, so the limit of 20 below comes to 20 * 1,048,576 = 20,971,520.
 */
const megabyte = 1024 * 1024

/** The document library. */
export const ecFile = portal(
  '/sorrel-ec-file',
  {
    'GET /rest/v3/pc/config/librarySetting': () => ({
      whiteList: [],
      summarySupportedFileType: readableTypes,
      summaryFileSizeLimit: 20 * megabyte,
    }),
    'POST /rest/v3/pc/file/summary/query': call =>
      call
        .texts('fidList')
        .filter(fid => rightsOn(call, fid).fileAcl.preview)
        .map(fid => ({ fid, summary: call.backend.summaries.of(fid) })),
    'GET /rest/v3/pc/file/summary/queryAssistantStaffId': () => ({
      assistantStaffId: staffIdOf(assistantId),
    }),
  },
  pageRoutes,
  fileRoutes,
  listRoutes,
  uploadRoutes,
  rightsRoutes,
  folderSyncRoutes,
)
