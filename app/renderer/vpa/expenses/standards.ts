/*
 * Writes a spending standard as lines of text, a heading first where there is one, and drops empty
 * lines.
 */
import { type Fields, recordsOf, textOf } from '#common/json'
import { pageText } from '../pageText'

const priceOf = ({ holidayName, currencyType, value, currencyUnit }: Fields) =>
  `${textOf(holidayName)}${textOf(currencyType)}${textOf(value)}/${textOf(currencyUnit)}`

/** What one may spend on a thing: by season, as one text, or by allowance. */
export function standardLines(standard: Fields): string[] {
  if (Array.isArray(standard.commonValueVos)) {
    const groups = recordsOf(standard.commonValueVos).map(({ tableVoList }) => recordsOf(tableVoList))
    // A price without a season gets the general label only if its group has several prices.
    const lines = groups.flatMap(prices =>
      prices.flatMap(price => [
        textOf(price.seasonTypeName) || (prices.length > 1 ? pageText('非淡旺季') : ''),
        priceOf(price),
      ]),
    )
    return [textOf(standard.welfaretypeName), ...lines].filter(Boolean)
  }
  // An empty or zero value falls through to the allowance table.
  if (standard.value) return [textOf(standard.value)]
  const prices = recordsOf(standard.tableVoList)
  return [textOf(prices[0]?.welfaretypeName), ...prices.map(priceOf)].filter(Boolean)
}
