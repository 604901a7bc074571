/*
 * Serves the application centre: what the company offers, the list that each member keeps at hand,
 * and the first applications and banners that the administrator sets for all. A member's list is
 * looked up in layers: his own for the current company, then the company's saved one, then a
 * built-in default. Saved lists hold codes only, and each reading joins them with what is offered
 * at that moment, so a code no longer offered is left out of the reply without being deleted.
 */
import { own } from '#common/json'
import { appCategories, applications } from '../company/applications'
import { type Banner, companyRecord, setCompanyRecord } from '../company/records'
import { tenantOf } from '../company/tenantOf'
import { type Call, isFields } from '../http/call'
import { Refusal } from '../http/reply'
import type { Routes } from '../http/routes'
import { languageOf } from '../pages/language'

const administrator = 1001

function checkRight({ member }: Call) {
  if (member !== administrator) throw new Refusal(40300, '您没有管理企业应用的权限')
}

/**
 * Keyed by service code, so that saved codes can be resolved one at a time while the saved order
 * is kept.
 */
export const offeredTo = (call: Call, withClosed = false) =>
  new Map(
    appCategories(call.backend.url, tenantOf(call), { withClosed })
      .flatMap(({ sub }) => sub)
      .map(application => [application.serviceCode, application]),
  )

/**
 * The default counts as a whole: once a company has saved a record, goals is not recommended
 * unless that record says so.
 */
const firstApps = (call: Call) =>
  companyRecord(call.backend.database, tenantOf(call), 'firstApps') ?? {
    codes: ['attendance', 'approval', 'expenses', 'meeting-rooms', 'reports', 'travel', 'training', 'people'],
    recommended: 'goals',
  }

/** Applications that have come lately. */
const novelties = new Set(['travel', 'contracts'])

/**
 * A member can have one list in each of his companies; undefined means that he has not chosen in
 * this one.
 */
function ownList(call: Call) {
  const { backend, member } = call
  const tenant = tenantOf(call)
  return backend.records.list(member, 'commonApps').find(list => list.tenant === tenant)
}

/**
 * An own list that is empty still counts as chosen, because ?? passes over only a missing one.
 */
const commonCodes = (call: Call) => ownList(call)?.codes ?? firstApps(call).codes

function setCommon(call: Call, codes: string[]) {
  const { backend, member } = call
  const own = ownList(call)
  // Changing the found record by its id keeps to one list for each company; a second one would go
  // unseen, since the first match is taken.
  if (own) backend.records.change(member, 'commonApps', own.id, { codes })
  else backend.records.add(member, 'commonApps', { tenant: tenantOf(call), codes })
  return {}
}

function common(call: Call) {
  const offered = offeredTo(call)
  const used = new Set(
    call.backend.records.list(call.member, 'usedApp').map(({ serviceCode }) => serviceCode),
  )
  return commonCodes(call).flatMap(code => {
    const found = offered.get(code)
    // A novelty is new until the member has used it: travel gives 1, then 0 after person/use,
    // while survey gives 0 from the start.
    return found ? [{ ...found, newApp: Number(novelties.has(code) && !used.has(code)) }] : []
  })
}

/** The codes of a whole new list; those that nobody knows are refused. */
function givenCodes({ backend, content }: Call): string[] {
  // The check does not ask for the tenant, so whether this company offers an application is
  // settled only when the list is read.
  const known = new Set(applications(backend.url).map(({ serviceCode }) => serviceCode))
  const codes = (Array.isArray(content) ? content.filter(isFields) : []).map(({ serviceCode }) =>
    String(serviceCode),
  )
  // Content that is not a list is refused, but an empty list passes. Entries that isFields turns
  // down are dropped before the codes are checked.
  if (!Array.isArray(content) || codes.some(code => !known.has(code))) throw new Refusal(400, '应用列表无效')
  // A code given twice keeps its first place.
  return [...new Set(codes)]
}

const bannersOf = (call: Call) =>
  companyRecord(call.backend.database, tenantOf(call), 'banners') ?? {
    list: [
      {
        id: 1,
        filePath: `${call.backend.url}/static/banners/travel.svg`,
        url: `${call.backend.url}/static/apps/expenses`,
        title: '',
      },
      { id: 2, filePath: '', url: '', title: '' },
    ],
    lastId: 2,
  }

/** The company's own pictures and pages speak the language of who looks at them, in his own browser, too. */
function spokenFor(call: Call, address: string): string {
  // Addresses elsewhere go back as they were; the company's own get the viewer's locale, in place
  // of one already there.
  if (!address.startsWith(`${call.backend.url}/static/`)) return address
  const page = new URL(address)
  page.searchParams.set('locale', languageOf(call))
  return page.href
}

function changeBanners(call: Call) {
  checkRight(call)
  const { list, lastId } = bannersOf(call)
  const [type, id] = [call.text('type'), Number(call.text('id'))]
  const given: Omit<Banner, 'id'> = {
    filePath: call.text('filePath'),
    url: call.text('url'),
    title: call.text('title'),
  }
  const changes: Record<string, () => Banner[]> = {
    // The new id comes from lastId and not from the list, so removing banner 2 and adding another
    // gives 3, and no old id returns.
    add: () => [...list, { ...given, id: lastId + 1 }],
    update: () => list.map(banner => (banner.id === id ? { ...given, id } : banner)),
    remove: () => list.filter(banner => banner.id !== id),
  }
  // Only the chosen change is run. An id that is not in the list leaves update and remove without
  // effect, while an unknown type is refused before anything is saved.
  const changed = own(changes, type)?.()
  if (!changed) throw new Refusal(400, '不支持的操作')
  const data = { list: changed, lastId: type === 'add' ? lastId + 1 : lastId }
  setCompanyRecord(call.backend.database, tenantOf(call), 'banners', data)
  return {}
}

/**
 * The record is saved without recommended, so after this nothing is recommended and tenant/version
 * answers hasNew with false.
 */
const setFirstApps = (call: Call, codes: string[]) => {
  setCompanyRecord(call.backend.database, tenantOf(call), 'firstApps', { codes })
  return {}
}

const app = '/apply/pc/api/v1/app'

/** What the company offers, what each member keeps at hand, and what an administrator decides for all. */
export const centreRoutes: Routes = {
  [`GET ${app}/all/application`]: call => {
    const shown = { withClosed: call.text('auth') === '0', language: languageOf(call) }
    return { content: { domain: appCategories(call.backend.url, tenantOf(call), shown) } }
  },
  [`GET ${app}/common/serviceVO`]: common,
  [`POST ${app}/common/type/serviceCode`]: call => {
    const code = call.text('serviceCode')
    // The code is taken out in either case, so adding one that is there moves it to the end: a, b
    // with a added becomes b, a.
    const others = commonCodes(call).filter(one => one !== code)
    return setCommon(call, call.text('type') === 'add' ? [...others, code] : others)
  },
  [`POST ${app}/common/order/serviceCode`]: call => setCommon(call, givenCodes(call)),
  [`POST ${app}/person/use`]: call => {
    call.backend.records.add(call.member, 'usedApp', { serviceCode: call.text('serviceCode') })
    return {}
  },
  [`GET ${app}/tenant/serviceVO`]: call => {
    const { codes, recommended } = firstApps(call)
    const offered = offeredTo(call, true)
    // The recommended application comes first. Here newApp marks that recommendation, unlike in a
    // member's list, where it marks an unused novelty.
    return [...(recommended ? [recommended] : []), ...codes].flatMap(code => {
      const found = offered.get(code)
      return found ? [{ ...found, newApp: Number(code === recommended) }] : []
    })
  },
  [`POST ${app}/tenant/serviceVO`]: call => {
    checkRight(call)
    return setFirstApps(call, givenCodes(call))
  },
  // Saves the same codes again, which leaves the list alone and drops only the recommendation.
  [`POST ${app}/tenant/cancel`]: call => {
    checkRight(call)
    return setFirstApps(call, firstApps(call).codes)
  },
  [`GET ${app}/tenant/version`]: call => ({ hasNew: Boolean(firstApps(call).recommended) }),
  'GET /apply/pc/api/v1/apply/banner': call =>
    bannersOf(call).list.map(banner => ({
      ...banner,
      filePath: spokenFor(call, banner.filePath),
      url: spokenFor(call, banner.url),
    })),
  'POST /apply/pc/api/v1/apply/type/banner': changeBanners,
  'GET /pc/api/v1/common/is/superAdmin': ({ member }) => member === administrator,
}
