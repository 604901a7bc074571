import { type AppItem } from '#http/callbacks/applications'

/** An application of a service's list, with what `normalizeAppList` adds for the screens. */
export interface ListedApp extends AppItem {
  /** The service code. */
  id?: string
  /** In the page's language. */
  name?: string
  icon?: string
  app_type?: number
  temped?: boolean
  cur?: boolean
  home?: string
  pc_url?: string
  pc_icon?: string
  open_type?: number
  pc_open_type?: number
}

type Names = AppItem['serviceNameMultiLangText']

/** An application as the screens show it. What one list leaves open stays as another one told it. */
export class AppRecord {
  id = ''
  serviceCode = ''
  name = ''
  serviceName = ''
  serviceNameMultiLangText: Names = undefined
  home = ''
  url = ''
  logo = ''
  icon = ''
  app_type = 1
  open_type = 1
  temped = false
  cur = false

  build(app: Partial<ListedApp>): this {
    this.id = app.id || this.id
    this.serviceCode = app.serviceCode || this.serviceCode
    this.name = app.name || this.name
    this.serviceName = app.serviceName || this.serviceName
    this.serviceNameMultiLangText = app.serviceNameMultiLangText || this.serviceNameMultiLangText
    this.home = app.pc_url || app.home || this.home
    this.url = app.pc_url || app.home || app.url || this.url
    this.logo = app.pc_icon || app.icon || this.logo
    this.icon = this.logo
    this.app_type = app.app_type || this.app_type
    this.open_type = app.pc_open_type || this.open_type
    this.temped = app.temped ?? this.temped
    this.cur = app.cur ?? this.cur
    return this
  }
}

const records = new Map<string, AppRecord>()

/** The applications that the page has heard of, by service code. */
export const AppCache = {
  get: (serviceCode: string): AppRecord | undefined => records.get(serviceCode),
  updateCache(app: Partial<ListedApp> & { id: string }) {
    records.set(app.id, (records.get(app.id) ?? new AppRecord()).build(app))
  },
  clearCache: () => records.clear(),
}
