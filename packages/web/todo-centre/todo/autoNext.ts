import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'

const limit = 50

interface Listed {
  primaryId?: string
  id?: string
}

/** The to-dos that an opened page goes on to, and the key under which it finds them. */
export interface AutoNext {
  uuid: string
  todoIds: string[]
}

const todoIdOf = ({ primaryId, id }: Listed) => primaryId || id || ''

/** The opened one, and those below it. */
export function autoNextIds(list: Listed[], todo: Listed): string[] {
  const id = todoIdOf(todo)
  const ids = list.map(todoIdOf)
  if (!id || !ids.includes(id)) return id ? [id] : []
  return ids.slice(ids.indexOf(id)).filter(Boolean).slice(0, limit)
}

export const buildAutoNextRecord = (
  list: Listed[],
  todo: Listed,
  makeUuid = () => crypto.randomUUID(),
): AutoNext => ({ uuid: `PC_${makeUuid()}`, todoIds: autoNextIds(list, todo) })

/** In front of what the address says already. */
function appendTodoQuery(url: string, query: string): string {
  if (!url || url.includes('todoPrimaryId=')) return url
  if (url.includes('?')) return url.replace('?', () => `?${query}&`)
  return url.includes('#') ? url.replace('#', () => `?${query}#`) : `${url}?${query}`
}

/** Such an address signs the user on, and carries the real one in its query. */
const entry = '/ombra-uuas-user/userCode/privateDov'

/** Tells the page which to-do it shows, and where the next ones stand. */
export function appendAutoNextParams(url: string, { uuid, todoIds: [id = ''] }: AutoNext): string {
  const query = `todoPrimaryId=${encodeURIComponent(id)}&todoCacheUuid=${encodeURIComponent(uuid)}`
  if (!url.includes(entry)) return appendTodoQuery(url, query)
  if (!URL.canParse(url)) return url
  const address = new URL(url)
  const service = address.searchParams.get('service')
  if (!service) return url
  address.searchParams.set('service', appendTodoQuery(service, query))
  return address.href
}

export async function uploadAutoNextList(record: AutoNext): Promise<void> {
  const { uuid, todoIds } = record
  const reply = await serviceApi.todoCenter.uploadTodoAutoNextList({ uuid, todoIds })
  if (!isError(reply)) return
  const extra = { uuid, todoId: todoIds[0], itemCount: todoIds.length }
  logger.error({ message: '上传待办自动下一条列表失败', extra })
}
