import { fromJson, isRecord } from '#common/json'
import { KWIMCache } from '../cache'
import type { GivenSpace, Space } from '../types'
import type { GroupLabel } from './records'
import { currentSession, inSession } from '../session'

/** Where other screens find the tenants of the spaces. */
const TENANTS = 'QZ_TID'

const isLabel = (label: unknown): label is GroupLabel => isRecord(label) && Boolean(label.categoryCode)

function takeSpaces(spaces: unknown): void {
  if (!Array.isArray(spaces)) return
  const digests = KWIMCache.getDigestManager()
  const { spaceList, spaceObject } = digests
  const tenants = new Map<string, string | undefined>()
  spaceList.clear()
  spaceObject.clear()
  for (const space of (spaces as GivenSpace[]).filter(Boolean)) {
    const { plovikType, qz_role_type, tenantId } = space
    const id = String(space.id || space.qz_id || '')
    const name = space.short_name || space.name || space.qz_name
    if (!spaceList.get(id)) spaceList.set(id, { id, name, plovikType, qz_role_type, tenantId })
    if (tenantId) spaceObject.set(tenantId, space)
    tenants.set(id, tenantId)
  }
  KWIMCache.storage.set(TENANTS, Object.fromEntries(tenants))
  digests.getUnreadNum(0)
}

/** The user's spaces, and the labels of groups. */
export const spacesAndLabels = () => ({
  getSpace: (id: string): Space | undefined => KWIMCache.getDigestManager().spaceList.get(id),

  getSpaceByTenantId: (tenantId?: string): GivenSpace | undefined =>
    tenantId ? KWIMCache.getDigestManager().spaceObject.get(tenantId) : {},

  /** Without a list the page is asked for it. */
  updateSpaceCache(spaces?: GivenSpace[]): void {
    if (spaces) takeSpaces(spaces)
    else KWIMCache.getSpaceList(inSession(takeSpaces))
  },

  getLabelCate: (): Record<string, GroupLabel> => KWIMCache.getDigestManager().groupLabels,

  /** The labels that some group has. */
  async updateGroupLabel(): Promise<Record<string, GroupLabel>> {
    const isCurrent = currentSession()
    const [used, stored] = await Promise.all([
      KWIMCache.getGroupManager().getGroupLabels(),
      KWIMCache.database.manager.readCache({ keyword: 'group_labels' }).catch(() => ''),
    ])
    const labels = fromJson(stored || '[]')
    const known = Array.isArray(labels) ? labels.filter(isLabel) : []
    const inUse = known.filter(({ id }) => used.map(String).includes(String(id)))
    const groupLabels = Object.fromEntries(inUse.map(label => [label.categoryCode, label]))
    if (isCurrent()) {
      KWIMCache.getDigestManager().groupLabels = groupLabels
      KWIMCache.changedList(KWIMCache.getDigestManager())
    }
    return groupLabels
  },
})
