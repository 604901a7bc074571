import { askShell } from '#common/shell'

/** Ids and paths come from outside, and folders are written and removed by them. */
// oxlint-disable-next-line no-control-regex
const isName = (text: string) => !/[\0-\x1f\\:*?"<>|]|[. ]$/.test(text)

/** A path below the folder, and never the folder itself. Throws for one that would lead elsewhere. */
export function below(folder: string, path: string): string {
  const steps = path.split('/').filter(Boolean)
  if (!steps.length || !steps.every(isName)) throw new Error(`不安全的离线包路径: ${path}`)
  return [folder, ...steps].join('/')
}

/** Asked for once: it does not change while the client runs. */
let userData: Promise<string> | undefined
export async function userDataFolder(): Promise<string> {
  userData ??= askShell('app-getPath', { name: 'userData' }).catch((error: unknown) => {
    userData = undefined
    throw error
  })
  return (await userData).replaceAll('\\', '/')
}
export const offlineFolder = async () => `${await userDataFolder()}/offlineApps`

/** As a web view takes it; a drive of Windows keeps its colon. */
export const addressOfFile = (path: string) =>
  `file://${`/${path}`.replace(/^\/\//, '/').split('/').map(encodeURIComponent).join('/').replace('%3A', ':')}`

/** The file that such an address names. */
export const fileAt = (address: string): string =>
  decodeURIComponent(new URL(address).pathname).replace(/^\/(?=[a-z]:\/)/i, '')

/** Where the parts of one package lie. */
export const partsOf = (group: string, { resourceid, home }: { resourceid: string; home: string }) => ({
  live: below(group, home),
  /** The first folder of its home, which holds nothing else. */
  top: below(group, home.split('/').find(Boolean) ?? ''),
  waiting: below(group, `${resourceid}.new`),
  backup: below(group, `${resourceid}.bak`),
  zip: below(group, `${resourceid}.zip`),
})

export const files = {
  exists: (path: string) => askShell('fs-exists', path),
  read: (path: string) => askShell('fs-readText', path),
  move: (from: string, to: string) => askShell('fs-move', from, to),
  copy: (from: string, to: string) => askShell('fs-copy', from, to),
  remove: (path: string) => askShell('fs-rm', [path]),
  /** Whole or not at all. */
  async write(folder: string, name: string, value: unknown) {
    await askShell('fs-mkdir', folder, { recursive: true })
    const part = `${folder}/${name}.${crypto.randomUUID()}.tmp`
    await askShell('fs-writeFile', part, JSON.stringify(value, undefined, 2))
    await askShell('fs-move', part, `${folder}/${name}`)
  },
}
