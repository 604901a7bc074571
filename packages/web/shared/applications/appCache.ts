import { reactive } from 'vue'
import { ServiceCode } from '#common/constants'
import type { AppCategory, AppItem } from '#http/callbacks/applications'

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
  /** One of the search's own finds. */
  isWebApp?: boolean
}

export interface ListedCategory extends AppCategory {
  sub?: ListedApp[]
}

type Names = AppItem['serviceNameMultiLangText']

/** Applications that the client knows without the service. */
const builtInAppDefaults: Record<string, Pick<AppRecord, 'name' | 'logo' | 'home' | 'newApp'>> = {
  [ServiceCode.VIDEO_MEETING]: { name: '视频会议', logo: 'icon-video', home: '', newApp: 0 },
  [ServiceCode.CAST]: { name: '投屏', logo: 'icon-cast', home: '', newApp: 0 },
}

/** An application as the screens show it. What one list leaves open stays as another one told it. */
export class AppRecord {
  qz_ids: Record<string, unknown> = {}
  id = ''
  serviceCode = ''
  /** What kind it is, where it is more than a web page. */
  tqeId = ''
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
  newApp?: number = undefined
  isWebApp = false

  constructor(app: Partial<ListedApp> = {}) {
    this.build(app)
  }

  build(app: Partial<ListedApp>): this {
    this.id = app.id || this.id
    this.serviceCode = app.serviceCode || this.serviceCode
    this.tqeId = String(app.tqeId || this.tqeId)
    this.name = app.name || this.name
    this.serviceName = app.serviceName || this.serviceName
    this.serviceNameMultiLangText = app.serviceNameMultiLangText || this.serviceNameMultiLangText
    this.home = app.pc_url || app.home || this.home
    this.url = app.pc_url || app.home || app.url || this.url
    this.logo = app.pc_icon || app.icon || this.logo
    this.app_type = app.app_type || this.app_type
    this.open_type = app.pc_open_type || this.open_type
    if (typeof app.temped === 'boolean') this.temped = app.temped
    if (typeof app.cur === 'boolean') this.cur = app.cur
    this.isWebApp ||= app.isWebApp ?? false
    this.sysInfo()
    this.icon = this.logo
    return this
  }

  /** Fills what is still open of an application that the client knows itself. */
  sysInfo() {
    const known = Object.hasOwn(builtInAppDefaults, this.id) ? builtInAppDefaults[this.id] : undefined
    if (!known) return
    this.name ||= known.name
    this.logo ||= known.logo
    this.home ||= known.home
    this.newApp ||= known.newApp
  }
}

/** Screens that show an application follow its record here, also one that is put in later. */
const records = reactive(new Map<string, AppRecord>())

/** The applications that the page has heard of, by service code. */
export const AppCache = {
  get: (serviceCode: string): AppRecord | undefined => records.get(serviceCode) as AppRecord | undefined,
  updateCache(app: Partial<ListedApp> & { id: string }) {
    const known = records.get(app.id)
    if (known) known.build(app)
    else records.set(app.id, new AppRecord(app))
  },
  clearCache: () => records.clear(),
}
