/** Lies in the folder for user data when the next start is to clear the caches. */
export const cleanCacheFlag = 'cleanCacheFlag'

// oxlint-disable-next-line no-control-regex
const forbidden = /[\\/:*?"<>|\u0000-\u001f]/g

/** Disks take 255 bytes. A number, and what marks an unfinished file, come on top. */
const longest = 235
const lengthOf = (text: string) => new TextEncoder().encode(text).length

/** A name that a disk takes: it loses the end of what stands before its extension. */
function fitting(name: string): string {
  if (lengthOf(name) <= longest) return name
  const extension = /\.[^.]{1,20}$/.exec(name)?.[0] ?? ''
  const stem = Array.from(name.slice(0, name.length - extension.length)).slice(0, longest)
  while (lengthOf(stem.join('') + extension) > longest) stem.pop()
  return stem.join('') + extension
}

/** One file's name: nothing in it can lead to another folder. */
export const plainFileName = (name: string): string =>
  fitting(name.replace(forbidden, '_').replace(/^\.{0,2}$/, '_'))

/** Hidden files, and those that office programs lay beside an open document. */
export const isHiddenFile = (name: string) => name.startsWith('.') || name.startsWith('~$')

/** The name with "(1)", or the next number, before its extension. */
export function nextName(name: string): string {
  const point = name.lastIndexOf('.')
  const [stem, extension] = point > 0 ? [name.slice(0, point), name.slice(point)] : [name, '']
  const numbered = /^(.*)\((\d+)\)$/s.exec(stem)
  return (numbered ? `${numbered[1]}(${Number(numbered[2]) + 1})` : `${stem}(1)`) + extension
}
