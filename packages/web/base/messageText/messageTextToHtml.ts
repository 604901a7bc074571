import { escapePattern, htmlEscape, splitAtKeyword } from '#common/text'
import { EXPRESSION_IMAGES } from './expressions'
import { beginningOf } from './parts'

const host = String.raw`(?:https?|ftp)://(?:[a-z\d.-]+\.[a-z]+|\d{1,3}(?:\.\d{1,3}){3})`
// The longest host there may be: without an end, long texts would keep the page busy for seconds.
const bareHost = String.raw`www\.[a-z\d.-]{1,249}\.[a-z]{2,4}`
// A path ends before an escaped quote.
const path = String.raw`(?::\d+)?(?:/(?:(?!&#3[49])[\w.\-~!@#$%^&*+?:/=<>])*)?`

/** Web addresses inside a text. */
export const URL_PATTERN = new RegExp(`(?:${host}|${bareHost})${path}`, 'gi')

// Splitting keeps what a group finds: it stands at the odd places.
const linkPattern = new RegExp(`(${URL_PATTERN.source})`, 'i')
const expressionPattern = new RegExp(`(${Object.keys(EXPRESSION_IMAGES).map(escapePattern).join('|')})`)

/** A phone or meeting number: three groups, or one run. A date is none. */
const numberPattern = /(?<!\d)\+?(?:\d{2,8}[-|\s]\d{2,8}[-|\s]\d{3,8}|\d{7,15})(?!\d)/

const expression = (code: string) =>
  `<img data-text="${code}" draggable="false" class="expression" src="${EXPRESSION_IMAGES[code]}">`

/** An "&" is escaped only where the page would read another character into the address. */
const attribute = (address: string) =>
  address.replace(/[<>]|&(?=#|[a-z]+(?:[^=a-z\d]|$))/gi, sign => htmlEscape(sign))

const anchor = (target: string, text: string) =>
  `<a data-href="${attribute(target)}" style="color: #588CE9;cursor:pointer">${htmlEscape(text)}</a>`

const link = (address: string) =>
  anchor(
    /^www\./i.test(address) ? `http://${address}` : address.replace(/^\w+/, scheme => scheme.toLowerCase()),
    address,
  )

const highlight = (word: string) => `<span class="highlight highlight-search">${htmlEscape(word)}</span>`

type Draw = (text: string) => string

const drawPieces = (pieces: string[], odd: Draw, even: Draw) =>
  pieces.map((piece, index) => (index % 2 ? odd(piece) : even(piece))).join('')

interface Options {
  /** Marks the first number, too. */
  highlightNum?: boolean
}

/**
 * Markup that shows the text of a message: links, numbers, expressions, and the word that was searched for. Links have
 * no `href`: whoever shows them answers the click by `data-href`. What is longer than one part is drawn in several.
 */
export function messageTextToHtml<Text>(
  text: Text,
  noLink = false,
  keyword = '',
  noExpression = false,
  { highlightNum = false }: Options = {},
): string | Extract<Text, null | undefined> {
  if (!text) return text as string
  let isNumberWanted = highlightNum

  const drawWords: Draw = part => drawPieces(splitAtKeyword(part, keyword), highlight, htmlEscape)
  const drawText: Draw = part =>
    noExpression ? drawWords(part) : drawPieces(part.split(expressionPattern), expression, drawWords)

  const drawUnlinked: Draw = part => {
    const number = isNumberWanted && numberPattern.exec(part)
    if (!number) return drawText(part)
    isNumberWanted = false
    const end = number.index + number[0].length
    return drawText(part.slice(0, number.index)) + anchor(number[0], number[0]) + drawText(part.slice(end))
  }

  const whole = String(text)
  const given = beginningOf(whole)
  const end = given.length < whole.length ? '…' : ''
  if (noLink) return drawText(given) + end
  return drawPieces(given.split(linkPattern), link, drawUnlinked) + end
}
