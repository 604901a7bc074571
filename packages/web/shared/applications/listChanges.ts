import { recordsOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, isError, serviceApi } from '#http'
import { getCommonServices, setCommonServiceType } from '#http/callbacks/applications'

export type ListChange = 'add' | 'remove'

/** Nothing when the change is made: the answer alone may have been lost, and the list tells. */
async function failureOf(
  reply: unknown,
  { serviceCode, type, list }: { serviceCode: string; type: ListChange; list: () => Promise<unknown> },
): Promise<ServiceError | undefined> {
  if (!isError(reply)) return undefined
  const entries = await list()
  const isListed = recordsOf(entries).some(entry => String(entry.serviceCode) === serviceCode)
  return Array.isArray(entries) && isListed === (type === 'add') ? undefined : reply
}

/** Puts an application among the user's common ones, or takes it out. Answers why that failed. */
export async function changeCommonApps(serviceCode: string, type: ListChange) {
  const token = vuexBridge.getLogonUser()?.token
  const reply = await setCommonServiceType({ token, type, serviceCode })
  return failureOf(reply, { serviceCode, type, list: () => getCommonServices({ token }) })
}

/** The same for the user's part of the navigation. */
export async function changeNavigationApps(serviceCode: string, type: ListChange) {
  const { addAppNavigation, deleteAppNavigation, getMenuItems } = serviceApi.navigation
  const reply = await (type === 'add' ? addAppNavigation : deleteAppNavigation)(serviceCode)
  async function list() {
    const menus = await getMenuItems()
    return isError(menus) ? undefined : (menus?.personal ?? [])
  }
  return failureOf(reply, { serviceCode, type, list })
}
