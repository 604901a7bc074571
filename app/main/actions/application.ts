import { defineActions, type Shell } from '#main/types'

/** What pages ask of the client as a whole. */
export const applicationActions = ({
  runtime,
  getAppPath,
  getURL,
  quit,
  quitAndRelaunch,
  mainStore,
}: Shell) =>
  defineActions({
    'app-getPath': (_window, { name }: { name: FolderName }) => runtime.desktop.application.folder(name),
    'app-getAppPath': () => getAppPath(),
    'get-resource-path': (_window, ...parts: string[] | [string[]]) => getAppPath(...parts.flat()),
    'get-url': (_window, { entryName }: { entryName: string }) => getURL(entryName),
    'app-quit': () => quit(),
    'app-quitAndRelaunch': () => quitAndRelaunch(),
    'store-get': (_window, { key }: { key: string }) => mainStore.get(key),
    'store-set': (_window, { key, value }: { key: string; value: unknown }) => void mainStore.set(key, value),
    'store-remove': (_window, { key }: { key: string }) => void mainStore.delete(key),
  })

type FolderName = 'userData' | 'downloads' | 'desktop' | 'home' | 'temp' | 'exe'
