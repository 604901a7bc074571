import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base/components/toast/toast'
import { useCommonStore } from '#web/base/store/common'
import { reachedOf } from './arrival'
import type { SelectedTarget } from './targets'

export interface ForwardSummary {
  forwardCount: number
  /** The first names, as many as fit into a line. */
  totalName: string
  /** The conversation that got it last. */
  name?: string
  id?: string
  type?: string
}

const longestName = 6
const longestLine = 19

const nameOf = ({ name, groupName }: SelectedTarget) => name || groupName || ''

function joinNames(targets: readonly SelectedTarget[]) {
  let line = ''
  for (const name of targets.map(nameOf)) {
    const short = name.length > longestName ? `${name.slice(0, longestName)}...` : name
    if (line.length + short.length < longestLine) line += (line && '、') + short
  }
  return line
}

export const buildForwardSummary = (
  targets: readonly SelectedTarget[],
  last: SelectedTarget = {},
): ForwardSummary => ({
  forwardCount: targets.length,
  totalName: joinNames(targets),
  name: nameOf(last),
  id: last.id || last.member_id,
  type: last.type,
})

/** Tells the user who got what was sent to them, once it is there, or that nobody did. Answers whether somebody has. */
export async function tellReached(targets: readonly SelectedTarget[]) {
  const reached = await reachedOf(targets)
  if (reached.length) showForwardToast(buildForwardSummary(reached, reached[0]))
  else Toast(lang('转发失败'))
  return reached.length > 0
}

/** Says why something did not get to a conversation. */
export function tellRefusal(error: unknown): false {
  const { msg, message } = fieldsOf(error)
  Toast(textOf(msg || message) || lang('网络环境差，请稍后再试。'))
  return false
}

/**
 * Tells the user who got what was forwarded. A single conversation can be opened from there. Without a connection nobody
 * has got it yet, and it may never leave.
 */
export function showForwardToast({ forwardCount, totalName, name, id, type }: ForwardSummary) {
  const { onLine } = useCommonStore()
  const look = { type: onLine ? 'success' : 'warn', position: 'top', duration: 5000 } as const
  const tell = (text: string) => (onLine ? text : lang('网络异常，请检查网络'))
  if (forwardCount > 1) {
    const message = lang('已转发给 <%=name%>共<%=count%>个会话', { name: totalName, count: forwardCount })
    return Toast({ ...look, message: tell(message) })
  }
  return Toast({
    ...look,
    message: tell(lang('已转发给 <%=name%>', { name })),
    isGoCheck: true,
    onGoCheck() {
      $eventbus.$emit('goToMessage', { id, type: type || 'chat', stick: true })
      if (id && id === KWIMCache.getDigestManager().currentId) $eventbus.$emit('goToLatestMessage')
    },
  })
}
