import { askByDialog } from '#web/base'

/** Lets the user choose files, or one folder. Nothing when he closes the dialog. */
export async function chooseLocalPaths(kind: string, filters?: { name: string; extensions: string[] }[]) {
  const { filePaths } = await askByDialog('dialog-showOpenDialog', {
    properties: kind === 'file' ? ['openFile', 'multiSelections'] : ['openDirectory'],
    ...(filters && { filters }),
  })
  return filePaths.map(path => ({ path }))
}
