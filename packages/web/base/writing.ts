import { computed } from 'vue'

/** Whether a form holds something else than it began with, texts apart. */
export function useFilled(content: () => unknown) {
  const written = () => JSON.stringify(content())
  const begunWith = written()
  return computed(() => written() !== begunWith)
}

const textIn = (field: Element) =>
  'value' in field && typeof field.value === 'string' ? field.value : (field.textContent ?? '')

/** Follows the texts of a form. Keywords are no work: they are quickly typed again. */
export function followWriting() {
  /** What the user found in the fields that he has written in. */
  const found = new Map<Element, string>()
  return {
    begin: () => found.clear(),
    /** To be told before a text changes. */
    note(field: Element) {
      if (!found.has(field) && !field.matches('[role=searchbox]')) found.set(field, textIn(field))
    },
    /** Whether something would be lost. */
    isKept: () => [...found].some(([field, text]) => field.isConnected && textIn(field) !== text),
  }
}
