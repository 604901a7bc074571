/*
 * Fetches the icons of the rows' applications as new ones appear, and hands back a lookup from a
 * row to its icon.
 */
import { type Ref, shallowRef, watch } from 'vue'
import { isError, serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { type ServiceIcon, serviceIconsIn } from '#http/todoCenter'

type Service = Pick<TodoRecord, 'tenantId' | 'serviceCode'>
const keyOf = ({ tenantId = '', serviceCode = '' }: Service) => `${tenantId} ${serviceCode}`

/** The pictures of the applications that the rows come from. */
export function useIcons(rows: Readonly<Ref<TodoRecord[]>>) {
  const icons = shallowRef<ReadonlyMap<string, ServiceIcon>>(new Map())
  const asked = new Set<string>()

  async function load(items: TodoRecord[]) {
    // Marked before the request goes out, so rows that change meanwhile do not ask twice.
    for (const item of items) asked.add(keyOf(item))
    const services = items.map(({ tenantId, serviceCode }) => ({ tenantId, serviceCode }))
    const reply = await serviceApi.todoCenter.getAppIcons(services)
    if (isError(reply) || !reply.result) {
      // The next page asks again.
      for (const item of items) asked.delete(keyOf(item))
      return
    }
    const found = serviceIconsIn(reply.result).map(icon => [keyOf(icon), icon] as const)
    // A new map each time, since a shallowRef does not notice entries added inside it.
    icons.value = new Map([...icons.value, ...found])
  }
  watch(rows, items => {
    // Keyed by application: three rows of one make a single entry.
    const missing = new Map(items.filter(item => !asked.has(keyOf(item))).map(item => [keyOf(item), item]))
    if (missing.size) void load([...missing.values()])
  })

  // Empty until the answer is in.
  return (item: TodoRecord): ServiceIcon => icons.value.get(keyOf(item)) ?? {}
}
