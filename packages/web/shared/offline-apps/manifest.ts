import { type Fields, fieldsOf, fromJson, numberIn, textOf } from '#common/json'
import { files, offlineFolder } from './folders'
import { type OfflineManifestEntry, offlineAppLog } from './records'

type Manifest = Record<string, Record<string, Record<string, Fields>>>

const name = 'manifest.json'

async function readManifest(): Promise<Manifest> {
  const path = `${await offlineFolder()}/${name}`
  if (!(await files.exists(path))) return {}
  try {
    const content = fromJson(await files.read(path))
    if (!content) offlineAppLog('读取manifest失败')
    return fieldsOf(content) as Manifest
  } catch (error) {
    offlineAppLog('读取manifest失败', error)
    return {}
  }
}

const own = <Value>(record: Record<string, Value> | undefined, key: string) =>
  record && Object.hasOwn(record, key) ? record[key] : undefined

/** The package and then those that it needs, as far as they are installed. Empty without the package itself. */
export async function readOfflineManifestEntries(
  resourceId: string,
  domain: string,
  tenantGroup: string,
): Promise<OfflineManifestEntry[]> {
  const group = own(own(await readManifest(), domain), tenantGroup)
  const entry = (resourceid: string): OfflineManifestEntry[] => {
    const stored = own(group, resourceid)
    if (!stored) return []
    const { versionId, home, filesCount, dependencies, version } = stored
    return [
      {
        resourceid,
        domain,
        tenantGroup,
        versionId: textOf(versionId),
        home: textOf(home),
        filesCount: numberIn(filesCount) ?? 0,
        dependencies: textOf(dependencies),
        version: textOf(version),
      },
    ]
  }
  const [main] = entry(resourceId)
  return main ? [main, ...listOf(main.dependencies).flatMap(entry)] : []
}

export const listOf = (dependencies: string) => dependencies.split(',').filter(Boolean)

let lastWrite: Promise<unknown> = Promise.resolve()

/** One after the other, each on what the one before has left. */
function change(edit: (manifest: Manifest) => void): Promise<void> {
  const write = lastWrite.then(async () => {
    const manifest = await readManifest()
    edit(manifest)
    await files.write(await offlineFolder(), name, manifest)
  })
  lastWrite = write.catch((error: unknown) => offlineAppLog('manifest写入失败', error))
  return write
}

export const saveOfflineManifestEntries = async (entries: readonly OfflineManifestEntry[]) => {
  if (!entries.length) return
  await change(manifest => {
    for (const { domain, tenantGroup, resourceid, ...entry } of entries) {
      const group = ((manifest[domain] ??= {})[tenantGroup] ??= {})
      group[resourceid] = entry
    }
  })
}

export const removeOfflineManifestEntry = (resourceId: string, domain: string, tenantGroup: string) =>
  change(manifest => {
    const group = own(own(manifest, domain), tenantGroup)
    if (group) Reflect.deleteProperty(group, resourceId)
  })
