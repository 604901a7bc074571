/*
 * Holds the titles and colours of the ERP order kinds and turns raw order lines into groups that a
 * card can list. partiesOf collects the goods per party, and quantityOf words each amount.
 */
import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { pageText } from '../../pageText'

/** An ERP order, by the intent that brings it. */
export const orderKinds = {
  rqc_create_purchase_order: { title: '采购订单', color: 'purple', party: '供应商：', isCustom: false },
  rqc_sales_order: { title: '销售订单', color: 'pink', party: '客户：', isCustom: false },
  rqc_custom_purchase_order: { title: '采购订单', color: 'purple', party: '供应商：', isCustom: true },
} as const

export interface Party {
  name: string
  goods: { name: string; quantity: string }[]
}

function quantityOf({ nastnum, inputUnit, natorigtaxprice }: Fields, isCustom: boolean) {
  const [count, unit] = [textOf(nastnum), textOf(inputUnit)]
  // With count "12吨" and unit "吨" this gives "12 吨", so the unit is not shown twice.
  if (isCustom) return pageText('数量：<%=count%>', { count: `${count.replace(unit, '')} ${unit}` })
  // 12.5 becomes "12.50"; a price that is no number, such as "面议", is shown as it came.
  const price = numberIn(natorigtaxprice)
  return `${count} ${unit}*${price === undefined ? textOf(natorigtaxprice) : price.toFixed(2)}`
}

/** The lines by supplier or customer; those with a number for a key come first, in its order. */
export function partiesOf(lines: readonly Fields[], isCustom: boolean): Party[] {
  // No prototype, so that a key such as "constructor" starts out absent.
  const parties = Object.create(null) as Record<string, Party>
  for (const line of lines) {
    const { pk, name } = fieldsOf(line.supplier)
    // The first line with a key fixes the party's name.
    const party = (parties[textOf(pk)] ??= { name: textOf(name), goods: [] })
    party.goods.push({ name: textOf(fieldsOf(line.materiel).name), quantity: quantityOf(line, isCustom) })
  }
  return Object.values(parties)
}
