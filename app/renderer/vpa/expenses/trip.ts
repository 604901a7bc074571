/*
 * Reckons the costs of a business trip and puts the trip into the fields that a new bill takes.
 * `costsOf` reads estimates and standards, and `orderOf` adds up its figures and joins them with
 * dates, places and project. Costs travel as text, so they are turned into numbers only for
 * checking and adding.
 */
import { type Fields, fieldsOf, fromJson, numberIn, recordsOf, textOf } from '#common/json'

/** What a trip is expected to cost; "0" for what nothing is known of. */
export interface TripCosts {
  hotel: string
  /** There and back. */
  intercity: string
  city: string
  other: string
}

export function costsOf(trip: Fields): TripCosts {
  const [item] = recordsOf(fieldsOf(fieldsOf(trip.estimatedAmountMap).data).applyItems)
  const standards = fieldsOf(trip.travelStandardsVPAInfoMap)
  // An estimate of 0 counts as unknown, like a missing one; the hotel standard then takes its
  // place.
  const hotel = textOf(item?.photelMny)
  return {
    hotel: (numberIn(hotel) ? hotel : textOf(standards.Nhotelstandmny)) || '0',
    intercity: String((numberIn(item?.pmaxIransMny) ?? 0) * 2),
    city: textOf(standards.Ntrafficemny) || '0',
    other: textOf(standards.Ntotalwelfaremny) || '0',
  }
}

const transports = ['飞机', '火车', '轮船', '汽车', '自驾']
/**
 * The place in the list, counted from 1, is the code: 火车 gives "2". A name that is not listed
 * gives "1".
 */
const transportOf = (name: string) => String(Math.max(transports.indexOf(name), 0) + 1)

/** A day of the calendar, or nothing. */
function dayIn(text: string): string {
  const [day] = /\d{4}-\d\d-\d\d/.exec(text) ?? []
  // February 30 is either invalid or rolls over into March; the comparison below catches both. UTC
  // keeps the local time zone from shifting the day.
  const date = new Date(`${day}T00:00Z`)
  return day && !Number.isNaN(date.getTime()) && date.toISOString().startsWith(day) ? day : ''
}

export const projectOf = ({ budgetProjectMap }: Fields): string =>
  textOf(fieldsOf(fromJson(textOf(fieldsOf(budgetProjectMap).name))).zh_CN)

/** The trip as the expense service's page takes it. */
export function orderOf(trip: Fields) {
  const [from, to] = [fieldsOf(trip.fromCityInfo), fieldsOf(trip.toCityInfo)]
  const { hotel, intercity, city, other } = costsOf(trip)
  // A sum of 0 is passed on as empty text, while the single costs keep their "0".
  const total = [hotel, intercity, city, other].reduce((sum, cost) => sum + (numberIn(cost) ?? 0), 0)
  return {
    dbegindate: dayIn(textOf(trip.slot_starttime)),
    denddate: dayIn(textOf(trip.slot_endtime)),
    pk_begaddr: textOf(from.id),
    pk_begaddr_name: textOf(from.name),
    pk_endaddr: textOf(to.id),
    pk_endaddr_name: textOf(to.name),
    vreason: textOf(trip.slot_reason),
    itranstools: transportOf(textOf(trip.slot_traffictype)),
    pk_project_name: projectOf(trip),
    pk_project: textOf(fieldsOf(trip.budgetProjectMap).id),
    nphotelmny: hotel,
    nhotelmny: hotel,
    ntransmny: intercity,
    nptransmny: intercity,
    nintransmny: city,
    npintransmny: city,
    npotherbbenefits: other,
    nestimatedamount: total ? String(total) : '',
    imakebilltype: 4,
  }
}

/** 12.5 is 12 and 50 cents. */
export function amountParts(amount: string): [whole: string, cents: string] {
  // Further decimals are cut, not rounded: 12.345 gives 12 and 34.
  const [whole = '', cents = ''] = amount.split('.')
  return [whole, cents.slice(0, 2).padEnd(2, '0')]
}

/** In px: long amounts are written smaller, and can still be read. */
export const amountSize = (whole: string): number => Math.max(20 - 2 * Math.max(whole.length - 3, 0), 12)
