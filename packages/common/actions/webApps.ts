import type { NewWindowRequest } from '#constant/events'
import type { PageDownload } from '#constant/records'
import type { APP_MODULE_TYPE } from '../constants'
import type { HostedMessage, HostedPage, WebDialog, WebDialogOptions } from '../hostedPages'
import type { Attributes } from '../records'
import { action } from './action'

export interface OpenLinkOptions {
  url: string
  /** Left out, the user's setting decides. */
  use?: 'internalBrowser' | 'systemBrowser'
  partition?: string
  favicon?: string
  title?: string
  /** A second request with the same value shows the tab of the first one. */
  uuid?: string
  customArgs?: Record<string, unknown>
  safeCheck?: boolean
  /** The application service or one of its pages has named the address, which may start a program. */
  startsProgram?: boolean
  sourceWebContentsId?: number
  /** By this the page that wants the window knows it again. */
  proxyId?: string
  originUrl?: string
}

export interface LaunchOptions {
  url?: string
  /** Where it is opened from. */
  moduleType: (typeof APP_MODULE_TYPE)[keyof typeof APP_MODULE_TYPE]
  serviceCode?: string
  appId?: string
  spaceId?: string
  tenantId?: string
  appParams?: Record<string, unknown>
  gid?: string
  imGroupId?: string
  teamName?: string
  timesp?: number | string
  msgCardObj?: Record<string, unknown>
  safeCheck?: boolean
  /** The service's own centre of to-dos and notices has named the address, and no message. */
  isOfCentre?: boolean
  onBeforeOpen?: (url?: string, originUrl?: string) => void
  onSideBarOpen?: (url: string) => void
}

export interface ServicePage {
  qzId?: string
  tenantId?: string
  use?: OpenLinkOptions['use']
}

export const webAppsActions = {
  openLink: action<OpenLinkOptions>(),
  launchApp: action<LaunchOptions>(),
  /** Each is a page of the tenant's. */
  openGroupAppPage: action<ServicePage>(),
  openRobotMarket: action<ServicePage>(),
  openWebDialog: action<WebDialogOptions, WebDialog>(),
  handleHostedPageRequest: action<{ request: Attributes; page: HostedPage }>(),
  /** Lets the user pick for a hosted page. `isOriginal`: it gets the picker's own result. */
  selectMembersForWeb: action<{ data: Attributes; isOriginal?: boolean }, object>(),
  /** Answers with what the editor's page says first. */
  openScheduleEditor: action<{ data: Attributes }, HostedMessage>(),
  openSchedulePage: action<Attributes>(),
  checkScheduleConflict: action<{ schedule: Attributes; callback: (answer: { type: string }) => void }>(),
  /** A hosted page wants a window of its own. */
  handleWebWindowOpen: action<{ data: NewWindowRequest }>(),
  /** How a download of a hosted page goes. */
  onWebDownloadStatus: action<{ data: PageDownload }>(),
  sendChatMessagesToWebview: action<Attributes>(),
}
