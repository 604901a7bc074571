import { cleanCacheFlag } from '#constant/fileNames'
import { askShell } from './shell'

/**
 * Starts the client again without its caches: `app/main/settings/clearCaches.ts` says what goes. The files are in use
 * until it has ended, so a mark is left for the next start, which removes them.
 */
export async function clearCacheAndRelaunch(ask = askShell) {
  const folder = await ask('app-getPath', { name: 'userData' })
  await ask('fs-writeFile', `${folder}/${cleanCacheFlag}`, '')
  await new Promise<void>(done => setTimeout(done, 500))
  await ask('app-quitAndRelaunch')
}
