import { shallowRef, watch } from 'vue'

/** The record of an id, asked for again when the id changes: rows of lists are used for one person after another. */
export function useRecord<Value extends object>(
  id: () => string | undefined,
  ask: (id: string) => Value | undefined | Promise<Value | undefined>,
) {
  const record = shallowRef<Value>()
  async function take(asked: string | undefined, answer: Promise<Value | undefined>) {
    record.value = undefined
    const found = await answer
    if (asked === id()) record.value = found
  }
  watch(
    id,
    asked => {
      const answer = asked ? ask(asked) : undefined
      if (answer instanceof Promise) void take(asked, answer)
      else record.value = answer
    },
    { immediate: true },
  )
  return record
}
