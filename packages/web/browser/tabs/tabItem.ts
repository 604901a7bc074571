import type { TabArguments, WebPageInfo } from '#constant/dataSync'

/** What has been heard of a tab's page, in order. */
type TabStage = 'onDidFinishLoad' | 'onPageTitleUpdated' | 'onPageFaviconUpdated'

export interface TabItem {
  /** By it a tab is found again that somebody wants to open a second time. */
  uuid: string
  url: string
  /** Of the last load that ended. */
  finalURL: string
  title: string
  /** Holds whatever the page calls itself. */
  fixedTitle?: string
  favicon?: string
  /** No icon is known yet. */
  loading: boolean
  /** A page is on its way to it: the first one, or the next. */
  isAwaited: boolean
  loadFailed: boolean
  /** A picture of the page as an address; empty until the first one. */
  snapshot: string
  stages: TabStage[]
  nativeArgs: NonNullable<WebPageInfo['nativeArgs']>
  customArgs: TabArguments
  /** Page id of the view. Nothing when it could not be made. */
  webContentsId?: number
}

export type TabRequest = Pick<
  WebPageInfo,
  'uuid' | 'url' | 'favicon' | 'fixedTitle' | 'nativeArgs' | 'customArgs'
>

/** They never tell an icon. */
const isPlaceholder = (url: string) => /^(about:blank|blob:http|data:image)/.test(url)

export function newTab(request: TabRequest, tenantId: string): TabItem {
  const { uuid, url = '', favicon, fixedTitle, nativeArgs = {}, customArgs } = request
  const loadFailed = isPlaceholder(url)
  return {
    uuid: uuid || crypto.randomUUID(),
    url,
    finalURL: url,
    title: fixedTitle ?? '',
    fixedTitle,
    favicon,
    loading: !favicon && !loadFailed,
    isAwaited: !loadFailed,
    loadFailed,
    snapshot: '',
    stages: [],
    nativeArgs,
    customArgs: { ...customArgs, tenantId: customArgs?.tenantId || tenantId },
  }
}

/** Without a scheme it is one of the client's own pages. */
export const isOwnPage = ({ url }: TabItem) => !/^[a-z][a-z\d+.-]*:/i.test(url)

const iconsFrom = 50
const widest = 208

/** Tabs share the row; there is no limit to their number. */
export function tabWidth(count: number, rowWidth: number) {
  const width = rowWidth ? Math.min(widest, (rowWidth - 20) / count) : widest
  return { width, hasIcon: width > iconsFrom }
}
