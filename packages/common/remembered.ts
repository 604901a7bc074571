/** With the pictures that some bring along, a few hundred texts would fill the memory. */
const longest = 200_000

/** A function that keeps what it made of the last texts that it was given. Lists draw the same ones again and again. */
export function remembered<Value>(make: (text: string) => Value, most: number): (text: string) => Value {
  const known = new Map<string, Value>()
  return text => {
    if (text.length > longest) return make(text)
    const value = known.has(text) ? (known.get(text) as Value) : make(text)
    // the one that was needed last is the last one to go
    known.delete(text)
    known.set(text, value)
    if (known.size > most) known.delete(known.keys().next().value!)
    return value
  }
}
