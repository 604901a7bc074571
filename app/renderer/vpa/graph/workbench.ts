import { type Fields, fieldsOf, fromJson, recordsOf, textOf } from '#common/json'

/** What the portal's workbench tells the pages in it. */
export interface Workbench {
  juvHost?: string
  /** Where the pages of people lie. */
  coreDataCenter?: string
  appmenuCodeList?: unknown
  menuCode?: unknown
}

interface Portal {
  getContext: () => unknown
  getState?: () => unknown
  openService?: (code: string, parameters: object, options?: object) => void
  checkServiceOpen?: (code: string) => unknown
  showTabs?: (code: string) => void
}

const portalIn = (page: object): Portal | undefined => {
  const { jPlovik } = page as { jPlovik?: Portal }
  return typeof jPlovik?.getContext === 'function' ? jPlovik : undefined
}

/** The page's own, or that of the page around it, unless that one is of another origin. */
function portal(): Portal | undefined {
  try {
    return portalIn(globalThis) ?? portalIn(window.top ?? {})
  } catch {
    return undefined
  }
}

/** In ms. A workbench that does not answer stops no graph. */
const patience = 3000

async function contextOf(found: Portal): Promise<Fields> {
  const late = new Promise<undefined>(resolve => setTimeout(resolve, patience))
  return fieldsOf(await Promise.race([Promise.resolve(found.getContext()).catch(() => undefined), late]))
}

/** What stands chosen in its menu narrows the search down. */
async function menuOf(found: Portal): Promise<Workbench> {
  const workbench = fieldsOf(fieldsOf(await found.getState?.()).workbench)
  if (workbench.interfaceMode !== 2) return {}
  return { appmenuCodeList: workbench.appmenuCodeList, menuCode: workbench.menuCode }
}

export async function askWorkbench(): Promise<Workbench> {
  const found = portal()
  if (!found) return {}
  const { juvHost, coreDataCenter } = await contextOf(found)
  if (!juvHost) return {}
  return { juvHost: textOf(juvHost), coreDataCenter: textOf(coreDataCenter), ...(await menuOf(found)) }
}

async function askLanguageNumber(): Promise<string | undefined> {
  const found = portal()
  if (!found) return undefined
  const { locale, multilist } = await contextOf(found)
  const languages = recordsOf(fromJson(textOf(multilist)))
  return textOf(languages.find(({ langCode }) => langCode === locale)?.langSequence) || undefined
}
let number: ReturnType<typeof askLanguageNumber> | undefined
/** By which the workbench knows its language. */
export const languageNumber = () => (number ??= askLanguageNumber())

/** Whether there is a workbench that opens services. */
export async function openService(code: string, options?: object): Promise<boolean> {
  const found = portal()
  if (!found?.openService || !code) return false
  await found.getContext()
  if (!options && (await found.checkServiceOpen?.(code))) found.showTabs?.(code)
  else found.openService(code, {}, options)
  return true
}
