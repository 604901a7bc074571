import { fieldsOf, fromJson, textOf } from '#common/json'
import { ask } from '../http'
import { jxEnv } from '../environment'
import { pageAddress } from './basePackage'
import { exists, fetchArchive, inCache } from './files'

interface LaunchedApp {
  zipPath: string
  /** When the resource was made; another one is a new version. */
  ct: string
  path: string
}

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

/** In ms: so long the user waits to hear of a newer version. */
const patience = 3000

/** The address of an app of the service, at its newest version. Without a quick answer the last one has to do. */
export async function launchApp(rid: string): Promise<string> {
  const known = storedApp(rid)
  const isHere = known && (await exists(indexOf(known)))
  const asked = newest(rid)
  const late = new Promise<undefined>(done => setTimeout(done, patience))
  const offered = await (isHere ? Promise.race([asked.catch(() => undefined), late]) : asked)
  if (isHere && (!offered || textOf(offered.createtime) === known.ct)) return pageAddress(indexOf(known))

  const ct = textOf(offered?.createtime)
  const path = inCache('app-resource', 'app-resource', rid, ct)
  await fetchArchive(textOf(offered?.zipdetailurl), path)
  const launched = { zipPath: textOf(offered?.zipPath), ct, path }
  if (!(await exists(indexOf(launched)))) throw new Error('the archive holds no page')
  localStorage.setItem(keyOf(rid), JSON.stringify({ value: launched, type: 'object' }))
  return pageAddress(indexOf(launched))
}
