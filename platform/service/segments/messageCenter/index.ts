/*
 * Joins the routes of cards, to-dos, approvals and notices into one message centre under a common
 * prefix, and answers a separate option query with a fixed yes.
 */
import { type Routes, bare, portal } from '../../http/routes'
import { approvalRoutes } from './approvals'
import { noticeRoutes } from './notices'
import { todoRoutes } from './todos'

/**
 * Templates and tabs have no entries, and nextTs moves the client on to the current time. Card ids
 * that liveCards does not know are left out of the query's result.
 */
const cards: Routes = {
  'GET /message-template/rest/v1/template/mirrel/incremental/:ts': call => ({
    data: [],
    nextTs: call.backend.now(),
  }),
  'POST /client/template/lists': () => ({ flag: 0, result: [] }),
  'GET /message-template/rest/v1/tab/incremental/:ts': call => ({ data: [], nextTs: call.backend.now() }),
  'POST /message-center-web/client/cardmessage/query': call => ({
    flag: 0,
    result: call.texts('ids').flatMap(id => call.backend.liveCards.get(id) ?? []),
  }),
  'POST /message-center-web/client/cardmessage/process': call => ({
    flag: 0,
    msg: call.backend.liveCards.process(call.text('id'), call.text('buttonId')),
  }),
}

/** To-dos, work notifications and their templates. */
export const messageCenter = bare(
  '/ombra-apcom-messagecenter',
  cards,
  todoRoutes,
  approvalRoutes,
  noticeRoutes,
)

/** Whether members may decide many to-dos at once. */
export const approvalOptions = portal('/ombra-apcom-auth/t9c-config/rest/option', {
  'GET /getOptionByName': () => ({ value: true }),
})
