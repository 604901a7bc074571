/**
 * An answer does not know what has changed while it was on its way. Whoever hears of changes notes them here, and
 * whoever asks leaves such records aside, or asks for them once more:
 *
 *     const hasChanged = changes.begin()
 *     const rows = (await ask()).filter(({ id }) => !hasChanged(id))
 *
 * `untilAnswered` takes `changes.watch(id)` and asks once more by itself, after a pause: changes may come by the hundred.
 * Where a change can be put into the answer, `laterChanges` does it.
 */
export function overtaking() {
  let now = 0
  const changes = new Map<string, number>()

  /** What it returns says whether that record has changed since, or any when none is named. */
  function begin() {
    const since = now
    return (id?: string): boolean => (id === undefined ? now : (changes.get(id) ?? 0)) > since
  }

  return {
    note: (id: string): void => void changes.set(id, ++now),
    begin,
    watch: (id?: string) => () => {
      const hasChanged = begin()
      return () => hasChanged(id)
    },
  }
}
