// oxlint-disable-next-line no-control-regex
const forbidden = /[\\/:*?"<>|\u0000-\u001f]/g

/** One file's name: nothing in it can lead to another folder. */
export const plainFileName = (name: string): string => name.replace(forbidden, '_').replace(/^\.{0,2}$/, '_')

/** The name with "(1)", or the next number, before its extension. */
export function nextName(name: string): string {
  const point = name.lastIndexOf('.')
  const [stem, extension] = point > 0 ? [name.slice(0, point), name.slice(point)] : [name, '']
  const numbered = /^(.*)\((\d+)\)$/s.exec(stem)
  return (numbered ? `${numbered[1]}(${Number(numbered[2]) + 1})` : `${stem}(1)`) + extension
}
