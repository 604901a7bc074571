import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { resolveServiceUrl } from '#http'
import { queryText } from '#http/address'
import type { LibraryPlace } from '#http/file'
import { libraryPage } from '#http/libraryPage'
import { buildSsoUrl } from '#http/ssoUrl'
import { KWIMCache } from '#im/cache'
import { waitInSight } from '#web/base'

/** A folder that the user chose. */
export interface ChosenFolder extends LibraryPlace {
  /** The names from the top down to it. */
  navigation?: unknown
}

interface FolderRequest {
  entityType?: unknown
  groupId?: string
  message?: object
  /** "sync": a folder that is to be kept on this computer. */
  type?: 'sync'
}

/** Files of a group of the enterprise go to the libraries of its tenant. */
function tenantOf({ entityType, groupId, message }: FolderRequest): string {
  if (Number(entityType) !== 1) return ''
  const id = groupId || textOf(fieldsOf(fieldsOf(message).from).id)
  const group = KWIMCache.getGroupManager().get(id)
  return (group?.isTenantGroup() ? group.ytenantId : '') ?? ''
}

/** Nothing when the user gives up waiting: no dialog comes up before him later. */
async function addressOf(page: string, tenant: string) {
  const url = buildSsoUrl({ url: resolveServiceUrl(page, tenant || undefined), tenant_id: tenant })
  if (await waitInSight(url)) return undefined
  return { url: await url, partition: partitionOf(tenant) }
}
const partitionOf = (tenant: string) => `persist:${tenant || vuexBridge.getTenantId()}`

/** Lets the user choose a folder of the document library. Nothing when he closes the dialog. */
export async function pickLibraryFolder(request: FolderRequest): Promise<ChosenFolder | undefined> {
  const fromYtenantId = tenantOf(request)
  const query = queryText({
    isTransFile: true,
    locale: vuexBridge.getLanguage().alias,
    tenantId: fromYtenantId,
    isSync: request.type === 'sync' || undefined,
  })
  const page = await addressOf(`${libraryPage}?domainCode=OA#/switchSaveLibrary?${query}`, fromYtenantId)
  if (!page) return undefined
  return new Promise((resolve, reject) => {
    pageActions
      .openWebDialog({
        ...page,
        title: lang(request.type === 'sync' ? '选择文件夹' : '转存文库'),
        showHeader: true,
        callback({ type, data }) {
          const { targetBid, targetDataFrom, targetGroupId, targetYorgId, navigation } = fieldsOf(data)
          if (type !== 'confirm' || targetBid === undefined) return
          resolve({
            targetBid: textOf(targetBid),
            targetDataFrom: numberIn(targetDataFrom) ?? textOf(targetDataFrom),
            targetGroupId: textOf(targetGroupId) || undefined,
            targetYorgId: textOf(targetYorgId) || undefined,
            navigation,
            fromYtenantId: fromYtenantId || undefined,
          })
        },
        onClose: () => resolve(undefined),
      })
      .catch(reject)
  })
}

/** The page on which a file of the library is shared by a link. */
export async function openLibraryShareLink({
  ytenantId: tenant = '',
  ...parameters
}: {
  ytenantId?: string
  fid: string
  fromId?: string
}): Promise<void> {
  const query = queryText({ from: 'korvaneShare', ...parameters })
  const page = await addressOf(`${libraryPage}#/libraryShareLink?${query}`, tenant)
  if (page)
    await pageActions.openWebDialog({ ...page, title: lang('分享链接'), showHeader: true, width: '550px' })
}
