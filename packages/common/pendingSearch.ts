/** What the user searched for, on its way to the search agent's conversation. */
export interface SearchContext {
  type: 'text'
  message: string
  /** The agent that is asked. */
  staffId: string
}

let pending: SearchContext | undefined

export const setPendingSearchContext = (context: SearchContext): void => void (pending = context)

/** The question for an agent. Whoever takes it has it alone, unless it is kept. */
export function takePendingSearchContext(staffId: string, { keep = false } = {}): SearchContext | undefined {
  if (pending?.staffId !== staffId) return undefined
  const context = pending
  if (!keep) pending = undefined
  return context
}
