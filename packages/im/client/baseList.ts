type Compare<Item> = (one: Item, other: Item) => number

/**
 * An ordered list whose items can also be reached by id. `list` and `array` hold the same objects, and
 * callers may change them in place.
 */
export class BaseList<Item> {
  readonly list = new Map<string, Item>()
  readonly array: Item[] = []
  length = 0

  /** Puts the item in the place of the id's present one, or last. With `compare` the whole list is sorted. */
  set(id: string, item: Item, compare?: Compare<Item>): Item | undefined {
    if (!id || !item) return
    const position = this.positionOf(id)
    if (position < 0) this.array.push(item)
    else this.array[position] = item
    this.list.set(id, item)
    if (compare) this.array.sort(compare)
    this.length = this.array.length
    return item
  }

  update(id: string, item: Item, compare?: Compare<Item>): Item | undefined {
    return this.set(id, item, compare)
  }

  /**
   * `set` for a long list that is in order but for this item, which alone moves. What comes out is the same as after
   * sorting, at a small part of the cost.
   */
  setInOrder(id: string, item: Item, compare: Compare<Item>): Item | undefined {
    if (!id || !item) return
    const { array } = this
    const present = this.list.get(id)
    const found = present === undefined ? -1 : array.indexOf(present)
    const position = found < 0 ? array.length : found
    array[position] = item
    this.list.set(id, item)
    this.length = array.length

    const isEarly = position > 0 && compare(array[position - 1]!, item) > 0
    const isLate = position + 1 < array.length && compare(item, array[position + 1]!) > 0
    if (!isEarly && !isLate) return item
    // Equal items stay on the side on which they were.
    const isBefore = (other: Item) => (isEarly ? compare(other, item) <= 0 : compare(other, item) < 0)
    let [start, end] = isEarly ? [0, position] : [position + 1, array.length]
    while (start < end) {
      const middle = (start + end) >> 1
      if (isBefore(array[middle]!)) start = middle + 1
      else end = middle
    }
    const [target, step] = isEarly ? [start, -1] : [start - 1, 1]
    for (let place = position; place !== target; place += step) array[place] = array[place + step]!
    array[target] = item
    return item
  }

  get(id: string): Item | undefined {
    return this.list.get(id)
  }

  /** The live sequence, not a copy. */
  getAll(): Item[] {
    return this.array
  }

  getMap(): Item[] {
    return this.array
  }

  push(id: string, item: Item): number | undefined {
    if (!id || !item) return
    this.list.set(id, item)
    return (this.length = this.array.push(item))
  }

  unshift(id: string, item: Item): number | undefined {
    if (!id || !item) return
    this.list.set(id, item)
    return (this.length = this.array.unshift(item))
  }

  /** Takes the last item out of the sequence; `get` still answers it. */
  pop(): Item | undefined {
    const item = this.array.pop()
    this.length = this.array.length
    return item
  }

  /** Takes the first item out of the sequence; `get` still answers it. */
  shift(): Item | undefined {
    const item = this.array.shift()
    this.length = this.array.length
    return item
  }

  getFirst(): Item | undefined {
    return this.array[0]
  }

  getLast(): Item | undefined {
    return this.array.at(-1)
  }

  getPrev(id: string): Item | undefined {
    return this.array[this.positionOf(id) - 1]
  }

  getNext(id: string): Item | undefined {
    const position = this.positionOf(id)
    return position < 0 ? undefined : this.array[position + 1]
  }

  /** The removed item, or an empty list when the id has none in the sequence. */
  remove(id: string): Item | [] | undefined {
    if (!id) return
    const position = this.positionOf(id)
    this.list.delete(id)
    if (position < 0) return []
    const [item] = this.array.splice(position, 1)
    this.length = this.array.length
    return item
  }

  clear(): void {
    this.list.clear()
    this.array.length = 0
    this.length = 0
  }

  keys(): string[] {
    return [...this.list.keys()]
  }

  indexOf(item: Item, from?: number): number {
    return this.array.indexOf(item, from)
  }

  lastIndexOf(item: Item): number {
    return this.array.lastIndexOf(item)
  }

  includes(item: Item): boolean {
    return this.array.includes(item)
  }

  sort(compare?: Compare<Item>): Item[] {
    return this.array.sort(compare)
  }

  some(test: (item: Item, position: number, all: Item[]) => unknown): boolean {
    return this.array.some(test)
  }

  every(test: (item: Item, position: number, all: Item[]) => unknown): boolean {
    return this.array.every(test)
  }

  map<Result>(change: (item: Item, position: number, all: Item[]) => Result): Result[] {
    return this.array.map(change)
  }

  filter(test: (item: Item, position: number, all: Item[]) => unknown): Item[] {
    return this.array.filter(test)
  }

  forEach(visit: (item: Item, position: number, all: Item[]) => void): void {
    this.array.forEach(visit)
  }

  reduce<Result>(
    add: (sum: Result, item: Item, position: number, all: Item[]) => Result,
    start: Result,
  ): Result {
    return this.array.reduce(add, start)
  }

  reduceRight<Result>(
    add: (sum: Result, item: Item, position: number, all: Item[]) => Result,
    start: Result,
  ): Result {
    return this.array.reduceRight(add, start)
  }

  private positionOf(id: string): number {
    const item = this.list.get(id)
    return item === undefined ? -1 : this.array.indexOf(item)
  }
}
