import type { PointGroup } from 'signature_pad'

/** What the drawing control does for the history. */
export interface Drawing {
  toData(): PointGroup[]
  fromData(strokes: PointGroup[], options?: { clear?: boolean }): void
  clear(): void
}

/** Strokes taken back, and taken back again. A new stroke drops those that were taken back. */
export function strokeHistory(drawing: Drawing) {
  let history: PointGroup[] = []
  const drawn = () => drawing.toData()
  return {
    state: () => ({
      undoDisable: !drawn().length,
      redoDisable: drawn().length >= history.length,
    }),
    ended: () => void (history = [...drawn()]),
    undo: () => drawing.fromData(drawn().slice(0, -1)),
    redo() {
      const next = history[drawn().length]
      if (next) drawing.fromData([next], { clear: false })
    },
    clear() {
      history = []
      drawing.clear()
    },
  }
}
