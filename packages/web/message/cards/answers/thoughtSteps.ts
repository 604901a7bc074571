import { type Fields, numberIn, recordsOf, textIn, textOf } from '#common/json'

/** How an answer came about: a step of the assistant's, with what it thought. */
export interface ThoughtStep {
  index: number
  name: string
  /** It thinks aloud. */
  isThinking: boolean
  result: string
  state: '' | 'loading' | 'success' | 'error'
}

const endStates: Record<string, ThoughtStep['state']> = { success: 'success', failure: 'error' }

/** A step as it is after one more piece of it came: its words grow, everything else is replaced. */
function grown(known: ThoughtStep | undefined, piece: Fields): ThoughtStep {
  const begun = piece.type === 'start' ? 'loading' : (known?.state ?? '')
  return {
    index: numberIn(piece.index) ?? 0,
    name: textOf(piece.stepName),
    isThinking: Boolean(known?.isThinking) || piece.type === 'thinking',
    result: (known?.result ?? '') + (textIn(piece.result) ?? ''),
    state: endStates[textOf(piece.endState)] ?? begun,
  }
}

/** In the order in which the steps came first. */
export function withPieces(steps: readonly ThoughtStep[], pieces: unknown): ThoughtStep[] {
  const list = [...steps]
  for (const piece of recordsOf(pieces)) {
    const place = list.findIndex(({ index }) => index === (numberIn(piece.index) ?? 0))
    if (place < 0) list.push(grown(undefined, piece))
    else list[place] = grown(list[place], piece)
  }
  return list
}
