/*
 * Answers requests to read a group solitaire, create one and change its rows. The handlers shape
 * the request fields and hand them, with the reader, to backend.relays, which does the work.
 */
import { type Call, isFields } from '../../http/call'
import type { Routes } from '../../http/routes'
import { readerOf } from './guard'

/**
 * A field that is no list gives no rows, and items that are no objects are dropped. The creator is
 * left blank, whatever the client sent.
 */
function rows(call: Call, name: string) {
  const given = call.fields[name]
  return (Array.isArray(given) ? given : [])
    .filter(isFields)
    .map(({ id, content }) => ({ id: String(id), content: String(content ?? ''), creator: '' }))
}

export const relayRoutes: Routes = {
  'GET /:me/group/solitaire': call => ({
    data: call.backend.relays.get(call.text('solitaireId'), readerOf(call)),
  }),
  'POST /:me/group/solitaire'(call) {
    call.backend.relays.create(readerOf(call), {
      groupId: call.text('groupId'),
      solitaireId: call.text('solitaireId'),
      title: call.text('title'),
      example: call.text('example'),
      description: call.text('description'),
      solitaireList: rows(call, 'solitaireList'),
    })
    return {}
  },
  'POST /:me/group/solitaire/rows'(call) {
    // Added and updated entries are whole rows, removed ones plain texts. All three go in a single
    // call.
    call.backend.relays.change(readerOf(call), call.text('solitaireId'), {
      added: rows(call, 'addList'),
      updated: rows(call, 'updateList'),
      removed: call.texts('removeList'),
    })
    return {}
  },
}
