import { lang } from '#common/language'
import { KWIMCache } from '../cache'

/** Some group messages are for some members alone: what the others see in the place of one, and nothing for its readers. */
export function onlySomeToRead({
  isVisible,
  data: { visibles },
}: {
  isVisible: unknown
  data: { visibles?: unknown }
}): string {
  const readers = (isVisible && Array.isArray(visibles) ? visibles : []).map(String)
  const [id, ...others] = readers
  if (!id || readers.includes(KWIMCache.chat.getUserID())) return ''
  if (others.length) return lang('不可见消息')
  const name = KWIMCache.getRosterManager().get(id)?.name || id
  return lang('该消息仅对<%=name%>可见', { name })
}
