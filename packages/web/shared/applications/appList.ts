import { envFlags } from '#common/appConfig'
import { ServiceCode, appLimits } from '#common/constants'
import { fromJson, isRecord } from '#common/json'
import { lang } from '#common/language'
import { htmlEscape } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { AppCache, type AppRecord, type ListedApp, type ListedCategory } from './appCache'

function readNames(names: ListedApp['serviceNameMultiLangText']) {
  const found = typeof names === 'string' ? fromJson(names) : names
  return isRecord(found) ? (found as Record<string, string>) : undefined
}

/** An application's name in the page's language. */
export function getAppName({ serviceNameMultiLangText, name, serviceName }: AppRecord) {
  const { alias = '' } = vuexBridge.getLanguage()
  return readNames(serviceNameMultiLangText)?.[alias] || name || serviceName
}

/** Fits the service's records to the screens, in their place, and keeps what they tell. */
export function normalizeAppList(apps: ListedApp[] | undefined): void {
  if (!Array.isArray(apps)) return
  const { alias = '' } = vuexBridge.getLanguage()
  for (const app of apps) {
    const names = readNames(app.serviceNameMultiLangText)
    Object.assign(app, {
      id: app.serviceCode,
      serviceNameMultiLangText: names,
      name: names?.[alias] || app.serviceName,
      icon: app.serviceIcon,
      app_type: app.serviceType,
      temped: false,
    })
    AppCache.updateCache({ ...app, id: app.serviceCode })
  }
}

const unsupported: readonly string[] = [
  ServiceCode.VIDEO_MEETING,
  ServiceCode.CAST,
  appLimits.videoMeetingTile,
  appLimits.castTile,
]

const isUnsupported = ({ id, serviceCode }: Partial<ListedApp>) =>
  [id, serviceCode].some(key => unsupported.includes(String(key)))

/** Without the applications that this computer or deployment cannot use. */
export function filterUnsupportedApps<Apps extends Partial<ListedApp>[] | undefined>(apps: Apps): Apps {
  const { linux, privateStage, ohos } = envFlags
  if (!apps || !(linux || privateStage || ohos)) return apps
  return apps.filter(app => !isUnsupported(app)) as Apps
}

/** Where the keyword stands, whatever its capitals. */
const placeIn = (name: string, keyword: string) => name.toLowerCase().indexOf(keyword.toLowerCase())

export const isNamed = ({ name = '' }: { name?: string }, keyword: string): boolean =>
  placeIn(name, keyword) >= 0

/** A name as markup, the first place of the keyword marked. Both are shown as the texts that they are. */
export function highlightAppName(name = '', keyword = ''): string {
  const at = keyword ? placeIn(name, keyword) : -1
  if (at < 0) return htmlEscape(name)
  const end = at + keyword.length
  const mark = `<span class="namehighlight">${htmlEscape(name.slice(at, end))}</span>`
  return htmlEscape(name.slice(0, at)) + mark + htmlEscape(name.slice(end))
}

const namesOfAll = () => [lang('全部应用'), '全部', 'All Apps']

/** Every application once, where it is first listed; the one that casts the screen comes before all others. */
export function allOf(categories: ListedCategory[]): ListedApp[] {
  const found = new Map<string, ListedApp>()
  for (const { id, sub = [] } of categories) {
    for (const app of sub) {
      if (!found.has(app.serviceCode)) found.set(app.serviceCode, Object.assign({ categoryId: id }, app))
    }
  }
  const isCast = (app: ListedApp) =>
    app.serviceCode === ServiceCode.CAST || String(app.tqeId) === appLimits.castTile
  const apps = [...found.values()]
  return [...apps.filter(isCast), ...apps.filter(app => !isCast(app))]
}

/** Puts a category with all applications in front, unless the service has sent one. */
export function withAllCategory(categories: ListedCategory[]): ListedCategory[] {
  const [first] = categories
  if (first && namesOfAll().includes(first.name)) return categories
  const sub = filterUnsupportedApps(allOf(categories))
  return [{ id: '', name: lang('全部应用'), code: '', type: '', sub }, ...categories]
}
