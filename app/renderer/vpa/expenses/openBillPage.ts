/*
 * Opens the expense service's page for a new bill and leaves there what a talk has gathered. The
 * address carries only keys for the invoices and applications; the values themselves are stored
 * under those keys, where the page looks them up. `openBillPage` settles the type, builds the
 * query, stores the values and only then opens the page. Storage is the browser's, or the mobile
 * client's if there is one.
 */
import { type Fields, fieldsOf, own, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { openBill } from '../facade/host'
import { mobileClient } from '../mobile/client'
import { preferences, storageOf } from '../util/values'
import { billPages, paymentApply, paymentPage } from './billPages'

/** Answers carry JSON that was escaped once too often. */
export const unescaped = (text: unknown): string => textOf(text).replaceAll('\\', '')

const tripFields = {
  /** What leads to the result of a talk. */
  result: [
    'dbegindate',
    'denddate',
    'pk_begaddr',
    'pk_begaddr_name',
    'pk_endaddr',
    'pk_endaddr_name',
    'vreason',
  ],
  application: [
    'itranstools',
    'pk_project_name',
    'pk_project',
    'nphotelmny',
    'nintransmny',
    'npintransmny',
    'nhotelmny',
    'ntransmny',
    'nptransmny',
    'nestimatedamount',
    'npotherbbenefits',
    'imakebilltype',
  ],
}

/**
 * The trip's own fields, those named in `tripFields`, come along under their names.
 */
interface BillOrder extends Fields {
  /** JSON text of the bill's type. */
  bustype: string
  invoiceIds?: string
  memoapplyIds?: string
}

/** Pages of the expense service look in one of these places. */
const domain = 'QorCC'
/**
 * A value is written to both, since a page may look in either.
 */
const places = [preferences, storageOf(domain)]

function setValue(key: string, value: string) {
  const client = mobileClient()
  if (!client) return places.forEach(place => place.set(key, value))
  client.api.setPrefs({ key, value })
  client.api.setStorage({ key, data: value, domain, success() {} })
}

/** Signs that nobody takes for another one. */
const signs = 'ABCDEFGHJKMNPQRSTWXYZabcdefhijkmnprstwxyz2345678'
const randomKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(20)), value => signs[value % signs.length]).join('')

/** The page may have been started for a bill that has its key already. */
function keyFor(name: string): string {
  // Parameters may stand before or after the #, even behind a second question mark, so all pieces
  // are read as one query.
  const [, ...parameters] = location.href.split(/[?#]/)
  const given = new URLSearchParams(parameters.join('&')).get(name) ?? ''
  return given && !['null', 'undefined'].includes(given) ? given : randomKey()
}

/**
 * Absent or empty text and JSON that is no list give an empty list; text that is no JSON throws,
 * before anything is stored.
 */
const listIn = (text = ''): unknown[] => {
  const list: unknown = text ? JSON.parse(text) : []
  return Array.isArray(list) ? list : []
}

/** Opens the page of a new bill, with what the talk has gathered for it. Tells whether there is one. */
export function openBillPage(order: BillOrder, variant: 'application' | 'result'): boolean {
  const invoices = listIn(order.invoiceIds)
  const applications = listIn(order.memoapplyIds)
  const type = order.bustype ? fieldsOf(JSON.parse(order.bustype)) : {}
  const billType = textOf(type.pk_billtype)
  const known = own(billPages, billType)
  // Payment applications are missing from the table but have a page, so they pass as well.
  if (!known && billType !== paymentApply) return false

  const values: Record<string, string> = {}
  // Notes the value under its key and returns the query part that names the key.
  function handOver(name: string, value: string): string {
    const key = keyFor(name)
    values[key] = value
    return `${name}=${encodeURIComponent(key)}`
  }

  if (billType === 'znbzbx_busistrip') {
    const names = variant === 'result' ? tripFields.result : [...tripFields.result, ...tripFields.application]
    // Fields that are empty or 0 are left out, not handed over as blanks.
    const trip = names.filter(name => order[name]).map(name => [name, order[name]])
    values.VQ_Data = JSON.stringify(Object.fromEntries(trip))
  }

  // An application may bring its own service code; an empty one falls back to the table's.
  const serviceCode = known
    ? (variant === 'application' && textOf(type.servicecode)) || known.serviceCode
    : 'znbzbx_paymentapplylist'
  const transtype = textOf(type.bustype)
  const value = (name: string, text: string) => `${name}=${encodeURIComponent(text)}`
  // Building this list also fills `values` through `handOver`, so they can be stored only
  // afterwards.
  const query = [
    value('serviceCode', serviceCode),
    ...(transtype ? [value('transtype', transtype)] : []),
    ...(known ? ['formPemo=true'] : []),
    'defaultShowComponent=card',
    'pageStatus=1',
    value('transTypeName', textOf(type.bustypename)),
    ...(invoices.length ? [handOver('invoiceKey', JSON.stringify(invoices))] : []),
    handOver(
      'bxBusiParamsKey',
      JSON.stringify(applications.length ? { memoapplyids: applications.join(',') } : ''),
    ),
    ...(variant === 'result' ? ['formPemo=true'] : []),
  ]
  const given = Object.entries(values)
  for (const [key, value] of given) setValue(key, value)
  // The same entries, under their full storage names, go along with the opening message.
  const kept = given.flatMap(([key, value]) => places.map(place => place.entryOf(key, value)))
  const page = known?.location ?? paymentPage
  const url = `${initParam.juvHost}/zavmobileupdate/resources/default/${page}?${query.join('&')}`
  openBill(url, Object.fromEntries(kept))
  return true
}
