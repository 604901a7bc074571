import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { getVersions } from '#common/environment'
import { fieldsOf } from '#common/json'
import { storage } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import type { IMGroup } from '#im/cache/groups/group'

/** Who has seen the page with the assistant's new skills. */
const storedAs = 'assistantSkillTipClicked'

const me = () => vuexBridge.getLogonUser()?.member_id ?? ''

/** They were new in these versions alone. */
export function isSkillTipShown(): boolean {
  if (/^8\.5\.[0-4]$/.test(getVersions().version ?? '')) return !fieldsOf(storage.get(storedAs))[me()]
  storage.remove(storedAs)
  return false
}

export const forgetSkillTip = (): void => storage.set(storedAs, { [me()]: true })

/** Where the owner chooses what the assistant of a large group can do. */
export function skillPage({ gid = '', ytenantId, space, spaceName }: IMGroup): string {
  const query = new URLSearchParams({
    gid: String(gid),
    ytenantid: ytenantId || space?.tenantId || '',
    ytenantname: spaceName || space?.name || '',
    locale: vuexBridge.getLanguage().alias ?? '',
  })
  const host = deploymentSettings.skillHost || appConfig.dovHost
  return `${host}/sorrel-ec-link/rest/common/url/getGroupSkill?${query}`
}
