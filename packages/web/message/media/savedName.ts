import { type Fields, textOf } from '#common/json'

const longest = 25

/** What a saved video is called: its name, or the beginning of a long one. `saved` is the name of the copy. */
export function savedName({ name, type }: Fields, saved: string): string {
  const short = saved.replace(/\.[^.]*$/, '').replace(/(?<!\s)\s*\(\d+\)$/, '')
  return short.length > longest ? `${short.slice(0, longest)}...${textOf(type)}` : textOf(name) || saved
}
