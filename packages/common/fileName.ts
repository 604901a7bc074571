/** Marks that turn a part of a text around: "Rechnung_\u202Efdp.exe" would end with "pdf" on the screen. */
const direction = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** A name that ends where it seems to end. */
export const withoutDirection = (name: string): string => name.replace(direction, '')

/** A name as others give it, without what has a meaning in paths and addresses. */
export const plainName = (name: string): string => withoutDirection(name).replaceAll(/[<>:"/\\|?*]/g, '_')

/** What a dragged file is on the desktop: a name, and where its bytes are. */
export const dragAddress = (name: string, address: string): string =>
  `application/octet-stream:${plainName(name)}:${address}`

const programs = [
  // Windows
  'exe com scr pif bat cmd ps1 msi msix appx application vb vbs vbe js jse wsf wsh hta cpl msc reg inf',
  // links, which start what they lead to
  'lnk url desktop webloc inetloc fileloc',
  // macOS
  'app pkg mpkg command tool workflow scpt terminal',
  // Linux
  'appimage run sh deb rpm snap flatpakref',
  'jar py pyw',
].flatMap(line => line.split(' '))

/** Systems leave out points and spaces at the end of a name. */
const program = new RegExp(`\\.(${programs.join('|')})[. ]*$`, 'i')

/** Whether a double click would start the file, not show it. */
export const isProgram = (path: string): boolean => program.test(path)
