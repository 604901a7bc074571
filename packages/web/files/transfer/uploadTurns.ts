import { chunkSize } from './uploadAddresses'

/** So many leave at a time: on a slow line more would all run out of time. */
const places = 3
/** What is gone in seconds never waits for what takes minutes. */
const smallSize = 1024 * 1024

interface Turn {
  /** Bytes. */
  left: number
  /** There while it waits. */
  begin?: () => void
}

const isSmall = ({ left }: Turn) => left <= smallSize
const partsOf = ({ left }: Turn) => Math.ceil(left / chunkSize)

/** Whose turn it is to send: those with the fewest parts left, in the order in which they came. */
export class UploadTurns {
  private readonly turns = new Map<AbortSignal, Turn>()

  /** Ends when the upload may send. One that asks again before its next part lets shorter ones go first. */
  take(upload: AbortSignal, left: number) {
    return new Promise<void>(begin => {
      this.turns.set(upload, { left, begin })
      this.goOn()
    })
  }

  end(upload: AbortSignal) {
    if (this.turns.delete(upload)) this.goOn()
  }

  private goOn() {
    const turns = [...this.turns.values()]
    for (const group of [turns.filter(isSmall), turns.filter(turn => !isSmall(turn))]) {
      const waiting = group.filter(({ begin }) => begin).toSorted((a, b) => partsOf(a) - partsOf(b))
      const free = Math.max(0, places - (group.length - waiting.length))
      for (const turn of waiting.slice(0, free)) {
        turn.begin?.()
        delete turn.begin
      }
    }
  }
}
