import { nameToSave } from '#constant/fileNames'

/** What a dragged file is on the desktop: a name, and where its bytes are. */
export const dragAddress = (name: string, address: string): string =>
  `application/octet-stream:${nameToSave(name)}:${address}`
