import type { CodedMember } from './codeMembers'

export type AnswerPart =
  | { kind: 'text' | 'conclusion'; text: string }
  | { kind: 'member'; member: CodedMember }
  | { kind: 'break' }

/** The model writes its conclusion behind this. */
const conclusionMark = '🤖'
const marks = /(\r?\n|\r|🍉|🤖|#[A-Z]+)/

/** The member whose letters stand at the beginning: a Latin word may follow at once. */
function memberIn(letters: string, rosters: Readonly<Record<string, CodedMember>>) {
  for (let length = letters.length; length; length--) {
    const code = letters.slice(0, length)
    if (Object.hasOwn(rosters, code)) return { member: rosters[code]!, rest: letters.slice(length) }
  }
  return undefined
}

/**
 * Reads what the model has written so far. Its stream is cut anywhere, so marks are looked for in the whole of it; one that
 * stands at the very end may still grow and waits, unless that is the answer's end.
 */
export function readAnswer(
  answer: string,
  rosters: Readonly<Record<string, CodedMember>>,
  isWhole: boolean,
): AnswerPart[] {
  const ready = isWhole ? answer : answer.replace(/#[A-Z]*$/, '')
  const parts: AnswerPart[] = []
  let kind: 'text' | 'conclusion' = 'text'
  const write = (text: string) => {
    const last = parts.at(-1)
    if (!text) return
    if (last && 'text' in last && last.kind === kind) last.text += text
    else parts.push({ kind, text })
  }
  for (const piece of ready.split(marks)) {
    if (/^[\r\n]/.test(piece) || piece === '🍉' || piece === conclusionMark) {
      if (parts.length && parts.at(-1)?.kind !== 'break') parts.push({ kind: 'break' })
      kind = piece === conclusionMark ? 'conclusion' : 'text'
      continue
    }
    const found = piece.startsWith('#') ? memberIn(piece.slice(1), rosters) : undefined
    if (found) parts.push({ kind: 'member', member: found.member })
    write(found ? found.rest : piece)
  }
  return parts
}
