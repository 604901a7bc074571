/** What the user searched for, on its way to the search agent's conversation. */
export interface SearchContext {
  type: 'text'
  message: string
  staffId?: string
}

let pending: SearchContext | undefined

export const setPendingSearchContext = (context: SearchContext): void => void (pending = context)

/** Whoever takes it has it alone, unless it is kept. */
export function takePendingSearchContext({ keep = false } = {}): SearchContext | undefined {
  const context = pending
  if (!keep) pending = undefined
  return context
}
