import { type Fields, fieldsOf, fromJson, textOf } from '#common/json'
import { ask } from '../http'
import { jxEnv } from '../environment'
import { pageAddress } from './basePackage'
import { exists, fetchArchive, inCache } from './files'
import { soon } from './soon'

interface LaunchedApp {
  zipPath: string
  /** When the resource was made; another one is a new version. */
  ct: string
  path: string
}

/** The user's own assistant. */
const ownApp = 'copilot'

const keyOf = (rid: string) => `app-launcher__app-rid_${rid}`

function storedApp(rid: string): LaunchedApp | undefined {
  const { value } = fieldsOf(fromJson(localStorage.getItem(keyOf(rid)) ?? ''))
  const { zipPath, ct, path } = fieldsOf(value)
  return path ? { zipPath: textOf(zipPath), ct: textOf(ct), path: textOf(path) } : undefined
}

async function newest(rid: string) {
  const { host = '', settings } = jxEnv
  const reply = fieldsOf(
    await ask({
      url: `${host}/ombra-apcom-file/zeq-resource/mobile/resource/get_newest?resourceid=${encodeURIComponent(rid)}`,
      headers: { mobileauth: settings?.resourceAccessToken ?? '' },
    }),
  )
  if (textOf(reply.error_code) !== '0') throw new Error(`获取最新版本失败：${JSON.stringify(reply)}`)
  return fieldsOf(reply.data)
}

const indexOf = ({ path, zipPath }: LaunchedApp) => [path, zipPath, 'index.html'].filter(Boolean).join('/')

async function installedApp(rid: string) {
  const known = storedApp(rid)
  return known && (await exists(indexOf(known))) ? known : undefined
}

/** Fetches what the service offers, unless it is here. */
async function install(rid: string, offered: Fields, known?: LaunchedApp): Promise<string> {
  const ct = textOf(offered.createtime)
  if (known?.ct === ct) return pageAddress(indexOf(known))
  const path = inCache('app-resource', 'app-resource', rid, ct)
  await fetchArchive(textOf(offered.zipdetailurl), path)
  const launched = { zipPath: textOf(offered.zipPath), ct, path }
  if (!(await exists(indexOf(launched)))) throw new Error('the archive holds no page')
  localStorage.setItem(keyOf(rid), JSON.stringify({ value: launched, type: 'object' }))
  return pageAddress(indexOf(launched))
}

/** The address of an app of the service, at its newest version. */
export const newestApp = async (rid = ownApp): Promise<string> =>
  install(rid, await newest(rid), await installedApp(rid))

/** The same for somebody who waits: without a quick answer the last version has to do. */
export async function launchApp(rid = ownApp): Promise<string> {
  const known = await installedApp(rid)
  if (!known) return newestApp(rid)
  const offered = await soon(newest(rid))
  const newer = offered && (await install(rid, offered, known).catch(() => undefined))
  return newer ?? pageAddress(indexOf(known))
}
