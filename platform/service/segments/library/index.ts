import { portal } from '../../http/routes'
import { fileRoutes } from './files'
import { folderSyncRoutes } from './folderSync'
import { pageRoutes } from '../libraryPage/routes'
import { listRoutes } from './lists'
import { rightsRoutes } from './rights'
import { uploadRoutes } from './uploads'

const megabyte = 1024 * 1024

/** The document library. */
export const ecFile = portal(
  '/sorrel-ec-file',
  {
    'GET /rest/v3/pc/config/librarySetting': () => ({
      whiteList: [],
      summarySupportedFileType: ['doc', 'docx', 'pdf', 'txt'],
      summaryFileSizeLimit: 20 * megabyte,
    }),
    /** Nobody sums up files here. */
    'POST /rest/v3/pc/file/summary/query': () => [],
  },
  pageRoutes,
  fileRoutes,
  listRoutes,
  uploadRoutes,
  rightsRoutes,
  folderSyncRoutes,
)
