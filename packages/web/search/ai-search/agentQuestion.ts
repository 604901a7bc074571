import type { Router } from 'vue-router'
import { ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { setPendingSearchContext } from '#common/pendingSearch'
import { keepFromDoubleClick } from '#web/base/doubleClick'
import { getPubAccountRoute } from '../engine/searchAgent'

/** A question for the search agent: said at once where its conversation is open, else it waits there for the user. */
export function handQuestion(message: string, staffId: string, router: Router): void {
  const question = { type: 'text' as const, message, staffId }
  if (router.currentRoute.value.path === getPubAccountRoute(staffId))
    $eventbus.$emit('onSendMessageToAgent', { type: 'AISearchContextChange', data: question })
  else setPendingSearchContext(question)
}

/** With a question it is another place, though the agent may be open already. */
export function openAgent(staffId: string, router: Router, { question }: { question?: string } = {}) {
  // the search closes, and something else takes the place of what was clicked
  keepFromDoubleClick()
  return router.replace({
    path: getPubAccountRoute(staffId),
    query: { serviceCode: ServiceCode.IM, ...(question && { question, time: Date.now() }) },
  })
}
