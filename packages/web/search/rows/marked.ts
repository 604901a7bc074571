import { cutAt } from '#web/shared/search/cutText'
import { cnTransformHk } from './traditional'

/** The text in three pieces, the second of which is the keyword, in traditional characters if need be. */
export function markedPieces(text: string, keyword: string) {
  const pieces = cutAt(text, keyword)
  return pieces[1] ? pieces : cutAt(text, cnTransformHk(keyword))
}

const longestBefore = 47

/** Without what stands far before the keyword. */
export function cutOutContent(text: string, keyword: string): string {
  const at = keyword ? text.toLowerCase().indexOf(keyword.toLowerCase()) : -1
  return at > longestBefore ? `...${text.slice(at - longestBefore)}` : text
}
