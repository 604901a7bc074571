import { askShell } from './shell'

/** The client's folder for files on their way. */
export const temporaryFolder = async () => `${await askShell('app-getPath', { name: 'userData' })}/FilesCache`

/** A path in it which nothing else uses. */
export async function temporaryPath(start: string, ending: string) {
  const folder = await temporaryFolder()
  await askShell('fs-mkdir', folder, { recursive: true })
  return `${folder}/${start}_${crypto.randomUUID()}.${ending}`
}
