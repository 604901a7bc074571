/** A name as others give it, without what has a meaning in paths and addresses. */
export const plainName = (name: string): string => name.replaceAll(/[<>:"/\\|?*]/g, '_')

/** What a dragged file is on the desktop: a name, and where its bytes are. */
export const dragAddress = (name: string, address: string): string =>
  `application/octet-stream:${plainName(name)}:${address}`

/** Systems leave out points and spaces at the end of a name. */
const program =
  /\.(exe|com|scr|pif|bat|cmd|msi|vb[es]|jse?|ws[fh]|hta|cpl|msc|lnk|reg|jar|command|desktop)[. ]*$/i

/** Whether a double click would start the file, not show it. */
export const isProgram = (path: string): boolean => program.test(path)
