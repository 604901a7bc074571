export type Header = { name: string; value: string }
type Headers = readonly Header[] | Readonly<Record<string, string>>

const toList = (headers: Headers): readonly Header[] =>
  Array.isArray(headers) ? headers : Object.entries(headers).map(([name, value]) => ({ name, value }))

/** Those of each part take the place of the earlier ones of their name, in whatever case it is written. */
export function joinHeaders(...parts: readonly Headers[]): Header[] {
  let joined: readonly Header[] = []
  for (const part of parts.map(toList)) {
    const names = new Set(part.map(({ name }) => name.toLowerCase()))
    joined = [...joined.filter(({ name }) => !names.has(name.toLowerCase())), ...part]
  }
  return [...joined]
}

export const valueOf = (headers: Headers, wanted: string): string | undefined =>
  toList(headers).find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value
