import { nameToSave } from '#constant/fileNames'
import { type Fields, textOf } from '#common/json'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { extensionOf } from './fileFields'

/** With its ending, also when the name was given without. */
export const withExtension = (name: string, extension: string): string =>
  extension && !name.endsWith(`.${extension}`) ? `${name}.${extension}` : name

/** The name that a file gets on the disk. */
export function downloadName(file: Fields, contentType?: number): string {
  const standIn = contentType === MESSAGE_CONTENT_TYPE.IMAGE ? 'image' : ''
  const name = textOf(file.name) || textOf(file.fileName) || textOf(file.title) || standIn
  return nameToSave(withExtension(name, extensionOf(file)))
}
