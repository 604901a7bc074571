/*
 * Gives to-dos the icon of the application they come from. Icons saved earlier are shown first,
 * then the service is asked for the applications known to the database, and later for those of new
 * rows. Every answer goes through `show`, which updates the icon cache and the cached to-dos, and
 * is then saved. `known` and `asked` live as long as the calling scope.
 */
import { onScopeDispose, watch } from 'vue'
import { debounceCall } from '#common/calls'
import { fromJson, recordsOf } from '#common/json'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { serviceIconsIn } from '#http/todoCenter'
import { KWIMCache } from '#im/cache'
import type { IMTodo } from '#im/cache/todos/todo'
import { DBManager } from '#im/database'

interface Service {
  tenantId: string
  serviceCode: string
}
type Icon = Service & { serviceIcon?: string; serviceIconFont?: string }

/** The widget on the desktop reads them there. */
const keyword = 'app_icons_todo'
const pause = 1000

const icons = () => KWIMCache.getMsgTplManager()
const serviceOf = ({ tenant_id: tenantId = '', serviceCode = '' }: IMTodo): Service => ({
  tenantId,
  serviceCode,
})
const keyOf = ({ tenantId, serviceCode }: Service) => `${tenantId}_${serviceCode}`

/** The pictures of the applications that to-dos come from. */
export function useAppIcons(rows: () => IMTodo[]): void {
  const known = new Map<string, Icon>()
  // Holds services whose answer is on its way or has come. One that has no icon stays in here, so
  // it is not asked for again.
  const asked = new Set<string>()
  let isOpen = true
  onScopeDispose(() => void (isOpen = false))

  function show(found: Icon[]) {
    for (const icon of found) {
      known.set(keyOf(icon), icon)
      icons().updateIcons(icon)
    }
    // Covers all cached to-dos, not just `rows`. Those whose icon is unchanged are skipped, so
    // they are not reported as changed.
    for (const todo of KWIMCache.getTodoManager().getAll()) {
      const icon = icons().getIcon(serviceOf(todo))
      if (!icon || (todo.appIconUrl === icon.icon && todo.iconFont === icon.iconFont)) continue
      Object.assign(todo, { appIconUrl: icon.icon, iconFont: icon.iconFont })
      KWIMCache.changed(todo)
    }
  }

  async function ask(services: Service[]) {
    // Marked before the wait, so that `askMissing` does not ask for the same services meanwhile.
    for (const service of services) asked.add(keyOf(service))
    const reply = await serviceApi.todoCenter.getAppIcons(services)
    if (isError(reply) || !reply.result) {
      // the next to-do of theirs asks again
      for (const service of services) asked.delete(keyOf(service))
      return logger.error({ message: '查询应用图标失败', extra: { result: reply, params: services } })
    }
    if (!isOpen) return
    show(serviceIconsIn(reply.result))
    // One keyword holds the whole list, so all known icons are written, not just the new ones.
    await DBManager.manager.saveCache({ keyword, value: JSON.stringify([...known.values()]) })
  }

  const askMissing = debounceCall(() => {
    if (!isOpen) return
    // Keyed by service, so many rows of one application make one question.
    const missing = new Map(
      rows()
        .map(serviceOf)
        .filter(service => service.tenantId && service.serviceCode && !asked.has(keyOf(service)))
        .map(service => [keyOf(service), service]),
    )
    if (missing.size) void ask([...missing.values()])
  }, pause)

  async function start() {
    const stored = fromJson((await DBManager.manager.readCache({ keyword })) || '[]')
    if (isOpen) show(recordsOf(stored) as unknown as Icon[])
    const services = await DBManager.todoMessage.getAppInfo()
    const asking = services.map(({ serviceCode, tenantId }) => ({
      serviceCode: serviceCode ?? '',
      tenantId: tenantId ?? '',
    }))
    if (isOpen && asking.length) await ask(asking)
  }
  void start()
  watch(rows, askMissing)
}
