/*
 * Turns a raw bill record into the texts and tags of one row. The invoice type code decides nearly
 * everything: which name is the title, which tags are shown, and which fields fill the subtitle,
 * route and time. A code that no set knows still gets a title, a price and, if there is one, the
 * upload mark.
 */
import { type Fields, numberIn, textOf } from '#common/json'
import { pageText } from '../pageText'

/** A bill as a row shows it. */
export interface BillModel {
  title: string
  vinvoiceno: string
  currencySymbol: string
  price: string
  types: string[]
  subTitle: string
  time: string
  from: string
  to: string
}

const words = (text: string) => new Set(text.split(' '))

const namedByUse = words(
  '10100 10100D 10101 10102 10103 1010Q 10102TRANSIT 10102OIL 10103OIL 10101OIL 10100OIL',
)

/** Kinds of invoice, by what their rows show. */
const invoices = words(
  '10100 10101 10102 10100D 10103 1010Q 10104 10400 10102TRANSIT 10102OIL 10100OIL 10101OIL 10103OIL 10400D hotel',
)
const routes = words('10507 10503 10505 10506')
const bookings = words('flight train car')

/**
 * A code may stand in several sets and collects a tag from each, in this order: 10102 gives
 * channel_pu and then channel_dian.
 */
const marks: [tag: string, codes: Set<string>][] = [
  ['channel_zhuan', words('10100 10100D 10100OIL')],
  ['channel_pu', words('10101 10102 10102TRANSIT 10102OIL 10101OIL 10103OIL')],
  ['channel_dian', words('10102 10100D 10102TRANSIT 10102OIL')],
  ['channel_juan', words('10103')],
  ['channel_qu', words('1010Q')],
]

const channels: Readonly<Record<string, string>> = {
  tcct: 'channel_tcct',
  ctripSME: 'channel_sme',
  didi: 'channel_didi',
  bfjr: 'channel_bfjr',
  clyh: 'channel_clyh',
}

function tagsOf(code: string, { isourcesystem, vbitischanneltype }: Fields) {
  const channel = textOf(vbitischanneltype)
  // For ctripBC the tag comes from what was booked, so a hotel gives channel_hotel. With another
  // code it gets no channel tag, as `channels` has no entry for it.
  const booked = channel === 'ctripBC' && /^(hotel|flight|train|car)$/.test(code) ? `channel_${code}` : ''
  return [
    ...marks.filter(([, codes]) => codes.has(code)).map(([tag]) => tag),
    textOf(isourcesystem) === '13' ? 'channel_shoulu' : '',
    booked || (Object.hasOwn(channels, channel) ? channels[channel]! : ''),
  ].filter(Boolean)
}

/**
 * Rounds to two decimals but adds no zeros: 1234.5 becomes 1,234.5.
 */
const price = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })
/**
 * Takes 08:30 out of "2026-12-21 08:30:00"; a text without such a time is kept as it is.
 */
const clock = (time: unknown) => /\d\d:\d\d/.exec(textOf(time))?.[0] ?? textOf(time)

export function getVQYfkBillModel(bill: Fields): BillModel {
  const code = textOf(bill.vinvoicetypecode)
  const [uploaded, on] = [textOf(bill.duploadtime), textOf(bill.dcostdate)]
  // Needs a whole date, of which "2026-12-22 10:00" leaves 12-22. Only a null status suppresses
  // the mark; a missing one does not.
  const mark =
    uploaded.length >= 10 && bill.ibusistatus !== null
      ? pageText('| 采<%=date%>', { date: uploaded.slice(5, 10) })
      : ''
  // Dashes stand for a missing or null date only. An empty text stays empty, and `line` then drops
  // it.
  const day = bill.dcostdate === undefined || bill.dcostdate === null ? '--' : on.slice(0, 10)
  const line = (...parts: string[]) => parts.filter(Boolean).join(' ')
  const route = { from: textOf(bill.vstartaddr), to: textOf(bill.vdestaddr) }

  // Holds just the fields that this kind of bill fills. It is spread last into the result, over
  // the empty defaults.
  const shown: Partial<BillModel> = invoices.has(code)
    ? { subTitle: textOf(bill.vcustname), time: line(day, mark) }
    : routes.has(code)
      ? { ...route, time: line(day, mark) }
      : bookings.has(code)
        ? { ...route, time: line(clock(bill.vgetofftime), day, mark) }
        : code === '10500'
          ? {
              subTitle: textOf(bill.vinvoiceplace),
              time: line(day, `${clock(bill.vgetontime)}--${clock(bill.vgetofftime)}`, mark),
            }
          : code === '10105'
            ? { subTitle: textOf(bill.pk_costaddr_name), time: line(day, mark) }
            : { time: code === '20100' ? line(day, mark) : mark }

  return {
    title: textOf(namedByUse.has(code) ? bill.pk_consumekind_name : bill.vinvoicetypename),
    vinvoiceno: bill.vinvoicecode ? textOf(bill.vinvoiceno) : '',
    currencySymbol: textOf(bill.vcurrency_currTypeSign),
    price: price.format(numberIn(bill.nmny) ?? 0),
    types: tagsOf(code, bill),
    subTitle: '',
    time: '',
    from: '',
    to: '',
    ...shown,
  }
}
