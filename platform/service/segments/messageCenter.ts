/*
 * Answers the message centre's requests mostly with fixed empty results, so clients get
 * well-formed replies with nothing in them. Only the live card routes read or change backend
 * state, and the template routes take the current time as the next starting point. Fixed and
 * generated routes end up in one table, which is registered under a single prefix.
 */
import { type Routes, bare } from '../http/routes'

/** No application of the sample company has anything to do or to tell yet. */
const routes: Routes = {
  'GET /todocenter/rest/v2/client/items/:me/digest': () => ({ todoCount: 0, unReadCount: 0 }),
  'GET /todocenter/rest/v2/client/web/items/list/done': () => ({ list: [] }),
  'GET /todocenter/rest/v2/client/web/items/list/todo': () => ({ list: [] }),
  'GET /todocenter/user/todo/items': () => ({ result: [] }),
  'POST /todocenter/user/todo/read/latest': () => ({}),
  'POST /todocenter/rest/user/todo/item/mackAsIgnored': () => ({}),
  'GET /todocenter/rest/user/todo/types/i18n': () => ({ result: [] }),

  ...Object.fromEntries(
    ['', '/alarm'].flatMap((kind): [string, () => object][] => {
      // The empty kind gives "/notify/status" and the other "/notify/alarm/status", so the nine
      // routes below exist once for each, eighteen in all.
      const status = `/work-notify-support/rest/v1/notify${kind}/status`
      // Being a function, it builds a new object for each request, so no two answers share a list.
      const none = () => ({ list: [], unread: 0 })
      // Method and path together form the key, which is why GET and POST on "/unread" can stand
      // side by side.
      return [
        [`GET ${status}/unread`, () => ({ unread: 0 })],
        [`GET ${status}/web/:me/unread/before/:ts`, none],
        [`GET ${status}/web/:me/read/before/:ts`, none],
        [`GET ${status}/web/:me/notify`, none],
        [`GET ${status}/history/version/:after/:upTo`, none],
        [`GET ${status}/history/timestamp/recently`, none],
        [`POST ${status}/batch/all/read`, () => ({})],
        [`POST ${status}/read`, () => ({})],
        [`POST ${status}/unread`, () => ({})],
      ]
    }),
  ),
  'POST /work-notify-support/rest/v1/event/send': () => ({}),

  'GET /message-template/rest/v1/template/mirrel/incremental/:ts': call => ({
    data: [],
    nextTs: call.backend.now(),
  }),
  'GET /message-template/rest/v1/tab/incremental/:ts': call => ({ data: [], nextTs: call.backend.now() }),
  'POST /message-center-web/client/cardmessage/query': call => ({
    flag: 0,
    result: call.texts('ids').flatMap(id => call.backend.liveCards.get(id) ?? []),
  }),
  'POST /message-center-web/client/cardmessage/process': call => ({
    flag: 0,
    msg: call.backend.liveCards.process(call.text('id'), call.text('buttonId')),
  }),
  'GET /client/mobile/notify/update/:account/readOne': () => ({}),
}

/** To-dos, work notifications and their templates. */
export const messageCenter = bare('/ombra-apcom-messagecenter', routes)
