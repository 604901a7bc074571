import type { Segment } from '../http/routes'
import { agreement } from './agreement'
import { aiSearch } from './aiSearch/index'
import { announcements } from './announcements/index'
import { approvals } from './approvals/index'
import { billPages, billReader, expenses } from './assistant/expenses'
import { visitors } from './assistant/visitor'
import { craftelMobile, resource } from './assistants'
import { base } from './base/index'
import { calls } from './calls/index'
import { castPages, castReceivers, receiverList } from './casting'
import { contacts } from './contacts'
import { erpPortal, erpServer, openPlatform } from './erp'
import { apcomFile, bucket } from './files'
import { globalSearch } from './globalSearch'
import { helpCentre } from './help/index'
import { imResources, imUsers } from './im/index'
import { ecFile } from './library/index'
import { link } from './link/index'
import { logs } from './logs'
import { spaceRequests } from './link/joinRequests'
import { meetingAccounts, meetingSdk, meetings } from './meetings/index'
import { approvalOptions, messageCenter } from './messageCenter'
import { personnel } from './personnel/index'
import { phone } from './phone'
import { vortlPortal } from './portal'
import { recognition } from './recognition'
import { releaseChecks, releaseFiles, releasePackages } from './releases'
import { robots } from './robots'
import { schedule, scheduleSearch } from './schedule/index'
import { signInPage } from './signIn/index'
import { staticFiles } from './static'
import { minor } from './stickers'
import { tasks } from './tasks/index'
import { tracker } from './tracker'
import { identity, tenantLogin } from './visits'
import { workCircle } from './workCircle/index'
import { workbench } from './workbench/index'

/** Every segment of the service; a new one is a file of its own and a line here. */

export const segments: Segment[] = [
  base,
  link,
  spaceRequests,
  contacts,
  vortlPortal,
  messageCenter,
  approvalOptions,
  apcomFile,
  bucket,
  ecFile,
  minor,
  resource,
  craftelMobile,
  imUsers,
  imResources,
  staticFiles,
  signInPage,
  releaseChecks,
  releasePackages,
  releaseFiles,
  agreement,
  phone,
  identity,
  tenantLogin,
  workbench,
  visitors,
  expenses,
  billReader,
  billPages,
  workCircle,
  tasks,
  calls,
  announcements,
  approvals,
  helpCentre,
  logs,
  schedule,
  scheduleSearch,
  personnel,
  globalSearch,
  robots,
  recognition,
  openPlatform,
  erpServer,
  erpPortal,
  aiSearch,
  tracker,
  meetings,
  meetingAccounts,
  meetingSdk,
  receiverList,
  castReceivers,
  castPages,
]
