/** Lies in the folder for user data when the next start is to clear the caches. */
export const cleanCacheFlag = 'cleanCacheFlag'

/**
 * As `randomUUID` makes them. A user may have given the client a folder of his own: there only such names, and those
 * that are known, are the client's to delete.
 */
export const hasRandomName = (name: string): boolean =>
  /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}(\.[a-z]+)?$/i.test(name)

/** Not every system takes these in a name. */
export const forbiddenInNames = '\\/:*?"<>|'

/** A user's own file, as he sends it: the name as every system takes it. */
export const nameToSend = (name: string): string => name.replaceAll(/[\\/:*?"<>|]/g, '_')

/** Marks that turn a part of a text around: "Rechnung_\u202Efdp.exe" would end with "pdf" on the screen. */
const direction = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** A name from others, as it is shown: it ends where it seems to end. */
export const nameToShow = (name: string): string => name.replace(direction, '')

// oxlint-disable-next-line no-control-regex
const control = /[\u0000-\u001f]/g

/** What may stand at the end of a file's name: no folder, no blank, and nothing that hides. */
export const isExtension = (text: string): boolean =>
  /^\S+$/.test(text) && nameToSend(nameToShow(text)).replace(control, '_') === text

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

/** Windows drops a point or a blank at the end, and takes these for devices whatever follows the first point. */
const endings = /[. ]+$/
const devices = /^(con|prn|aux|nul|(com|lpt)[\d¹²³])(?= *(\.|$))/i

/** A name from others, as a file of any computer gets it: nothing in it can lead to another folder. */
export const nameToSave = (name: string): string =>
  fitting(nameToSend(nameToShow(name)).replace(control, '_'))
    .replace(endings, '')
    .replace(devices, '$1_')
    .replace(/^$/, '_')

/**
 * Where the bytes of a download come together, beside its place. The key is its own, a random id: another client of
 * this computer may load to the same place, and what the user calls NAME.part is his. It is empty where an earlier version
 * has begun, which called it that.
 */
export const partPath = (path: string, key: string) => `${path}${key && `.${key.slice(0, 8)}`}.part`

/** Windows' own folders of each disk: what was deleted, and what the system notes. */
const ofWindows = /^(\$recycle\.bin|system volume information)$/i

/** Hidden files, and those that office programs lay beside an open document. */
export const isHiddenFile = (name: string) =>
  name.startsWith('.') || name.startsWith('~$') || ofWindows.test(name)

/** The name with "(1)", or the next number, before its extension. */
export function nextName(name: string): string {
  const point = name.lastIndexOf('.')
  const [stem, extension] = point > 0 ? [name.slice(0, point), name.slice(point)] : [name, '']
  const numbered = /^(.*)\((\d+)\)$/s.exec(stem)
  return (numbered ? `${numbered[1]}(${Number(numbered[2]) + 1})` : `${stem}(1)`) + extension
}
