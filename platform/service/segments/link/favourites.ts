/*
 * Keeps, searches and deletes a member's favourites as 'favorite' records. What add stores, list
 * returns with the id as text and `ts` renamed to `created`; del takes that id back as `favId`.
 */
import type { Routes } from '../../http/routes'

const everyKind = '0'

/** What members keep out of their chats. */
export const favouriteRoutes: Routes = {
  'POST /favorite/pc/add': call => {
    // The request's fields go in first, so that the texts and the server's time below override
    // whatever the client sent under those names.
    call.backend.records.add(call.member, 'favorite', {
      ...call.fields,
      favType: call.text('favType'),
      content: call.text('content'),
      favName: call.text('favName'),
      ts: call.backend.now(),
    })
    return {}
  },
  'POST /favorite/pc/list': call => {
    const [kind, keyword] = [call.text('favType') || everyKind, call.text('keyword').toLowerCase()]
    // The newline between content and name keeps a keyword from matching across the two. An empty
    // keyword matches everything.
    const found = call.backend.records
      .list(call.member, 'favorite')
      .map(({ ts, id, ...saved }) => ({ ...saved, id: String(id), created: ts }))
      .filter(({ favType }) => kind === everyKind || favType === kind)
      .filter(({ content, favName }) => `${content}\n${favName}`.toLowerCase().includes(keyword))
    return call.page(found.toReversed(), 15)
  },
  'POST /favorite/pc/del': call => {
    call.backend.records.remove(call.member, 'favorite', Number(call.text('favId')))
    return {}
  },
}
