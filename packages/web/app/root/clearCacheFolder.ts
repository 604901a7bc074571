import { keptRecords } from '#common/keptRecords'
import { tempZipsOf } from '#common/sealedRecords'
import { askShell } from '#common/shell'
import { temporaryFolder } from '#common/temporaryPath'

/**
 * Drops what chats wrote for the moment: long texts that went as files, folders that were packed. A message that did not
 * leave still needs its own.
 */
export async function clearCacheFolder() {
  const kept = await keptRecords.everything()
  if (!kept) return
  const needed = new Set(kept.flatMap(tempZipsOf))
  const folder = await temporaryFolder()
  const [found] = await askShell('fs-scan', [folder])
  const paths = (found?.names ?? []).map(name => `${folder}/${name}`)
  await askShell(
    'fs-rm',
    paths.filter(path => !needed.has(path)),
  )
}
