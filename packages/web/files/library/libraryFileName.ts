import { type Fields, textOf } from '#common/json'

export const isLibraryFolder = ({ dataType }: Fields) => textOf(dataType) === '2'

/** With its extension; folders have none. */
export function libraryFileName(item: Fields) {
  const name = textOf(item.fileName) || textOf(item.title)
  const extension = isLibraryFolder(item) ? '' : textOf(item.fileExt)
  return extension ? `${name}.${extension}` : name
}
