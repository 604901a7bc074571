import { envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { saveUserSettings } from '#common/storedSettings'
import { vuexBridge } from '#common/vuexBridge'
import { Toast, askByDialog } from '#web/base'
import { takeFreePath, takePath } from '../library/freeNames'
import { withExtension } from './downloadName'

export interface Destination {
  path: string
  name: string
  /** The user has agreed to replace what is there. */
  replaces?: boolean
}

const separator = envFlags.windows ? '\\' : '/'
const inFolder = (folder = '', name: string) => `${folder}${separator}${name}`
export const nameIn = (path: string) => path.split(separator).at(-1) ?? ''

/** Beside whatever has the name. */
async function freePlace(wanted: string): Promise<Destination> {
  const path = await takeFreePath(wanted)
  return { path, name: nameIn(path) }
}

/** Nothing when another download goes there already. */
function chosenPlace(place: Destination): Destination | undefined {
  if (takePath(place.path)) return place
  Toast(lang('下载失败,请检查') + place.path + lang('是否正在被占用'))
}

async function askUser(name: string, extension: string): Promise<Destination | undefined> {
  const { defaultSavePath, downloadLocation } = vuexBridge.getLogonUserSettings()
  const { filePath, dirname } = await askByDialog('dialog-showSaveDialog', {
    title: lang('另存为'),
    defaultPath: inFolder(defaultSavePath || downloadLocation, name),
  })
  if (!filePath) return
  saveUserSettings({ defaultSavePath: dirname })
  const whole = withExtension(filePath, extension)
  // the user was asked about replacing a file of the name that was typed, not of this one
  if (whole !== filePath) return freePlace(whole)
  return chosenPlace({ path: whole, name: nameIn(whole), replaces: await askShell('fs-exists', whole) })
}

/** Where a download goes; its path is to be released. Nothing when there is no place for it, or the user does not want it. */
export async function chooseDestination(
  name: string,
  extension: string,
  { downloadPath, isSaveAs }: { downloadPath?: string; isSaveAs?: boolean },
): Promise<Destination | undefined> {
  if (downloadPath) return chosenPlace({ path: downloadPath, name })
  if (isSaveAs) return askUser(name, extension)
  const { downloadLocation } = vuexBridge.getLogonUserSettings()
  return freePlace(inFolder(downloadLocation, name))
}

/** Lets the user choose the folder for downloads. Empty when none was chosen. */
export async function chooseDownloadDirectory({ save = true } = {}): Promise<string> {
  const { filePaths } = await askByDialog('dialog-showOpenDialog', {
    properties: ['openDirectory'],
    defaultPath: vuexBridge.getLogonUserSettings().downloadLocation,
  })
  const [folder = ''] = filePaths
  if (folder && save) saveUserSettings({ downloadLocation: folder })
  return folder
}
