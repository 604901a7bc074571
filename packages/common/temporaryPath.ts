import { askShell } from './shell'

/** A path in the client's folder for files on their way, which nothing else uses. */
export async function temporaryPath(start: string, ending: string) {
  const folder = `${await askShell('app-getPath', { name: 'userData' })}/FilesCache`
  await askShell('fs-mkdir', folder, { recursive: true })
  return `${folder}/${start}_${crypto.randomUUID()}.${ending}`
}
