/*
 * Keeps a member's list of messages put aside for later. An item is added open and is finished by
 * setting `done`, not by removing it, so getList can show both halves. Changes are pushed to the
 * member's own id through `tell`, and every success is wrapped by `reply`.
 */
import type { Call } from '../../http/call'
import { Refusal, json } from '../../http/reply'
import type { Routes } from '../../http/routes'

/** These replies have a code of their own, which their callers read. */
const reply = (data?: unknown) => json({ code: 200, message: '', data })

/**
 * `filter` makes a new array, so reversing it leaves the store's own order alone.
 */
const pending = (call: Call) =>
  call.backend.records
    .list(call.member, 'laterMessage')
    .filter(item => !item.done)
    .reverse()

function tell(call: Call, kind: 'ADD' | 'PROCESSED' | 'DELETE' | 'RELOAD', attributes: object) {
  const member = String(call.member)
  call.backend.messenger.push([member], {
    category: `EC_LINK:POST_MESSAGE:${kind}`,
    from: member,
    attributes,
  })
}

function finish(call: Call, ids: number[]) {
  // The records change before the push, so a client that reloads on hearing it finds them done.
  for (const id of ids) call.backend.records.change(call.member, 'laterMessage', id, { done: true })
  tell(call, 'PROCESSED', { idList: ids })
  return reply({})
}

/** Messages that a member has put aside to handle them later. */
export const laterRoutes: Routes = {
  'GET /postMessage/pc/getAllIdList': call =>
    reply({ allIdList: pending(call).map(({ id, messageId }) => ({ id, messageId })) }),
  'GET /postMessage/pc/count': call => reply({ total: pending(call).length }),
  'GET /postMessage/pc/getList': call => {
    const wantsDone = call.text('status') === '1'
    // Finished items keep the store's order, while open ones come reversed from `pending`.
    const all = wantsDone
      ? call.backend.records.list(call.member, 'laterMessage').filter(item => item.done)
      : pending(call)
    // Clients get an age instead of the time stored: an item added at 1000 and read at 61000 has a
    // `timeDelta` of 60000. `total` counts all items, not just this page.
    const groupPostMessageList = call
      .page(all, 10)
      .map(({ ts, ...item }) => ({ ...item, timeDelta: call.backend.now() - ts }))
    return reply({ total: all.length, groupPostMessageList })
  },
  'POST /postMessage/pc/add': call => {
    const messageId = call.text('messageId')
    if (!messageId) throw new Refusal(400, '缺少消息')
    // Adding a message that is still open returns the existing id and pushes nothing. Once
    // finished, it no longer counts as known and can be put aside again.
    const known = pending(call).find(item => item.messageId === messageId)
    if (known) return reply({ id: known.id })
    const item = {
      messageId,
      resourceType: Number(call.text('resourceType')) || 1,
      resourceId: call.text('resourceId'),
      messageContent: call.text('messageContent'),
    }
    const { id } = call.backend.records.add(call.member, 'laterMessage', {
      ...item,
      ts: call.backend.now(),
      done: false,
    })
    tell(call, 'ADD', { ...item, id })
    return reply({ id })
  },
  'POST /postMessage/pc/edit/:id': call => finish(call, [Number(call.params.id)]),
  'POST /postMessage/pc/handleAll': call =>
    finish(
      call,
      pending(call).map(({ id }) => id),
    ),
}
