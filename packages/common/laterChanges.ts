interface Change<Row> {
  at: number
  fields?: Partial<Row>
  apply: (row: Row) => Row
}

/**
 * An answer does not know what has changed while it was on its way. Whoever hears of changes notes them here, and
 * whoever asks has them put into the rows that he gets:
 *
 *     const withLaterChanges = changes.begin()
 *     const rows = (await ask()).map(withLaterChanges)
 */
export function laterChanges<Row extends object>(idOf: (row: Row) => string) {
  let now = 0
  const ofOne = new Map<string, Change<Row>[]>()
  /** The last one of each kind. */
  const ofMany = new Map<string, Change<Row>>()

  return {
    note(id: string, fields: Partial<Row>): void {
      const change = { at: ++now, fields, apply: (row: Row) => ({ ...row, ...fields }) }
      // a client runs for weeks: an earlier change that this one overwrites is forgotten
      const isLeft = (earlier: Change<Row>) =>
        Object.keys(earlier.fields ?? {}).some(name => !(name in fields))
      ofOne.set(id, [...(ofOne.get(id) ?? []).filter(isLeft), change])
    },
    /** Something has happened to many rows at once: `apply` gets each row, and gives back what has become of it. */
    noteAll: (kind: string, apply: Change<Row>['apply']) => void ofMany.set(kind, { at: ++now, apply }),

    begin() {
      const since = now
      return (given: Row): Row =>
        [...ofMany.values(), ...(ofOne.get(idOf(given)) ?? [])]
          .filter(({ at }) => at > since)
          .sort((one, other) => one.at - other.at)
          .reduce((row, { apply }) => apply(row), given)
    },
  }
}
