import { envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { saveUserSettings } from '#common/userSettings'
import { vuexBridge } from '#common/vuexBridge'
import { withExtension } from './downloadName'

export interface Destination {
  path: string
  name: string
}

const separator = envFlags.windows ? '\\' : '/'
const inFolder = (folder = '', name: string) => `${folder}${separator}${name}`
const nameIn = (path: string) => path.split(separator).at(-1) ?? ''

async function askUser(name: string, extension: string): Promise<Destination | undefined> {
  const { defaultSavePath, downloadLocation } = vuexBridge.getLogonUserSettings()
  const { filePath, dirname } = await askShell('dialog-showSaveDialog', {
    title: lang('另存为'),
    defaultPath: inFolder(defaultSavePath || downloadLocation, name),
  })
  if (!filePath) return
  saveUserSettings({ defaultSavePath: dirname })
  const whole = withExtension(filePath, extension)
  // the user was asked about replacing a file of the name that was typed, not of this one
  const path = whole === filePath ? filePath : await askShell('fs-unique-location', whole)
  return { path, name: nameIn(path) }
}

/** Where a download goes. Nothing when the user would rather not have it. */
export async function chooseDestination(
  name: string,
  extension: string,
  { downloadPath, isSaveAs }: { downloadPath?: string; isSaveAs?: boolean },
): Promise<Destination | undefined> {
  if (downloadPath) return { path: downloadPath, name }
  if (isSaveAs) return askUser(name, extension)
  const { downloadLocation } = vuexBridge.getLogonUserSettings()
  const path = await askShell('fs-unique-location', inFolder(downloadLocation, name))
  return { path, name: nameIn(path) }
}

/** Lets the user choose the folder for downloads. Empty when none was chosen. */
export async function chooseDownloadDirectory({ save = true } = {}): Promise<string> {
  const { filePaths } = await askShell('dialog-showOpenDialog', {
    properties: ['openDirectory'],
    defaultPath: vuexBridge.getLogonUserSettings().downloadLocation,
  })
  const [folder = ''] = filePaths
  if (folder && save) saveUserSettings({ downloadLocation: folder })
  return folder
}
