/*
 * Finds, downloads and loads a card package, then seals its component for drawing. folderOf
 * settles the version and folder, load turns the folder into a factory, and packagedCard joins the
 * two and catches their failures. The stored CardVersion record carries the version from one call
 * to the next, and the shared import map keeps factories by folder.
 */
import { type Fields, fieldsOf, textOf } from '#common/json'
import { logger } from '../../log'
import { pageAddress, retire } from '../../packages/basePackage'
import { checkPackage } from '../../packages/check'
import { exists, fetchPackage } from '../../packages/files'
import { soon } from '../../packages/soon'
import { __shared } from '../../shared'
import type { CardProps } from '../../types'
import { getData, setData } from '../../util/values'
import { resolveHtmlAndText } from '../../util/answerText'
import type { ChosenCard } from '../chooseCard'
import { loadCSS, loadCode } from './loadCode'
import MissingCard from './MissingCard.vue'
import { sealed } from './sealed'

async function storedCard(id: string) {
  const { version, path } = fieldsOf(getData(`CardVersion_${id}`))
  const known = { version: textOf(version), path: textOf(path) }
  // A record whose folder has vanished counts as no record, which leads to a new download.
  return known.path && (await exists(known.path)) ? known : undefined
}

/** Where the newest version lies. When the service cannot say so quickly, the one that is here has to do. */
async function folderOf(id: string): Promise<string | undefined> {
  const known = await storedCard(id)
  // The wrapper tells "the service offers nothing" from "no answer in time", which would otherwise
  // both be undefined.
  const asked = checkPackage(1, id).then(offered => ({ offered }))
  const answer = known ? await soon(asked) : await asked
  if (!answer) return known?.path
  const { sourse, version = '' } = answer.offered ?? {}
  if (!sourse) return undefined
  if (known?.version === version) return known.path
  const folder = `${await fetchPackage(sourse, id, version)}/`
  // Written after the download, so a failed one leaves the old record in force; the old folder is
  // retired last.
  setData(`CardVersion_${id}`, { version, path: folder })
  if (known) retire(known.path)
  return folder
}

async function load(folder: string) {
  // Each version has a folder of its own, so a new one misses this cache and is loaded.
  const known = __shared.SystemImportMap[folder]
  if (known) return known
  if (await exists(`${folder}index.css`)) loadCSS(pageAddress(`${folder}index.css`))
  const { default: make } = await loadCode(pageAddress(`${folder}index.js`))
  if (typeof make !== 'function') throw new Error('the package holds no card')
  return (__shared.SystemImportMap[folder] = make as (typeof __shared.SystemImportMap)[string])
}

/** A card that the service gives out. Where it has none, one of the client's own stands in. */
export async function packagedCard(
  id: string,
  { record, ...props }: CardProps & { record: Fields },
  standIn: () => Promise<ChosenCard | undefined>,
): Promise<ChosenCard | undefined> {
  try {
    const folder = await folderOf(id)
    if (!folder) return await standIn()
    const make = await load(folder)
    // The card's own props win over fields of the same name in record.
    return { component: sealed(make(pageAddress(folder))), props: { ...record, ...props } }
  } catch (error) {
    logger.error('智能助手卡片包加载失败', { id, error })
    const text = resolveHtmlAndText(props.data).text
    const load = () => packagedCard(id, { record, ...props }, standIn)
    return { component: MissingCard, props: { entry: props.id, text, load } }
  }
}
