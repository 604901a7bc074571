/**
 * An answer does not know what has changed while it was on its way. Whoever hears of changes notes them here, and
 * whoever asks leaves such records aside, or asks for them once more:
 *
 *     const hasChanged = changes.begin()
 *     const rows = (await ask()).filter(({ id }) => !hasChanged(id))
 *
 * Where a change can be put into the answer, `laterChanges` does it.
 */
export function overtaking() {
  let now = 0
  const changes = new Map<string, number>()
  return {
    note: (id: string): void => void changes.set(id, ++now),
    /** What it returns says whether that record has changed since, or any when none is named. */
    begin() {
      const since = now
      return (id?: string): boolean => (id === undefined ? now : (changes.get(id) ?? 0)) > since
    },
  }
}
