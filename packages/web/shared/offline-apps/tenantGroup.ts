import { fieldsOf, fromJson, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { files, offlineFolder } from './folders'
import { type OfflineTenantGroup, dataCentre, offlineAppLog } from './records'

type Folders = Record<string, Record<string, string>>

const name = 'tenantGroups.json'
let known: Promise<Folders> | undefined

async function readFolders(): Promise<Folders> {
  const folder = await offlineFolder()
  if (!(await files.exists(`${folder}/${name}`))) {
    offlineAppLog(`${name} 尚未生成，将在首次分配后写入`)
    return {}
  }
  try {
    const folders = fieldsOf(fromJson(await files.read(`${folder}/${name}`))) as Folders
    // left by earlier versions
    if (await files.exists(`${folder}/NaN`)) {
      await files.remove(`${folder}/NaN`)
      offlineAppLog('已清理孤儿目录 offlineApps/NaN')
    }
    return folders
  } catch (error) {
    offlineAppLog('读取本地数据失败', error)
    return {}
  }
}

const isNumber = (text: unknown) => /^\d+$/.test(textOf(text))

/** Tenants of one group share their copies. Nothing while the group is not known. */
export async function getOfflineTenantGroup(): Promise<OfflineTenantGroup | undefined> {
  const tenantGroup = textOf(vuexBridge.getLogonUser()?.groupCode)
  if (!tenantGroup) return void offlineAppLog('userInfo 中暂无 groupCode')
  const domain = dataCentre()
  const folders = await (known ??= readFolders())
  const stored = fieldsOf(folders[domain])[tenantGroup]
  if (isNumber(stored)) return { tenantGroup, dir: textOf(stored) }
  const taken = Object.values(folders).flatMap(groups => Object.values(fieldsOf(groups)).filter(isNumber))
  const dir = String(Math.max(-1, ...taken.map(Number)) + 1)
  folders[domain] = { ...folders[domain], [tenantGroup]: dir }
  await files
    .write(await offlineFolder(), name, folders)
    .catch((error: unknown) => offlineAppLog('写入本地数据失败', error))
  return { tenantGroup, dir }
}
