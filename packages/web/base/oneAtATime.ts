import { type ComputedRef, computed, shallowReactive } from 'vue'

/**
 * How a button waits for its request: until that has an answer, further presses do nothing.
 *
 *     const [save, isSaving] = oneAtATime(async () => { … })
 *
 *     <button :disabled="isSaving" @click="save">
 *
 * With `thingOf` a press waits for an earlier one about the same thing alone. The last of the results are the things
 * that are waited for.
 */
export function oneAtATime<Given extends unknown[], Answer>(
  ask: (...given: Given) => Promise<Answer>,
  thingOf: (...given: Given) => unknown = () => 'everything',
): [
  press: (...given: Given) => Promise<Answer | undefined>,
  isWaiting: ComputedRef<boolean>,
  waiting: ReadonlySet<unknown>,
] {
  const waiting = shallowReactive(new Set<unknown>())
  async function press(...given: Given) {
    const thing = thingOf(...given)
    if (waiting.has(thing)) return undefined
    waiting.add(thing)
    try {
      return await ask(...given)
    } finally {
      waiting.delete(thing)
    }
  }
  return [press, computed(() => waiting.size > 0), waiting]
}
