/*
 * Serves the workbench page and the data it is drawn from. One GET gathers, for the calling
 * member, today's appointments, open work items, and counts of unfinished tasks and unread news.
 * Appointments, work items and tasks are narrowed to the tenant of the call, while the spaces are
 * listed across tenants so that he can switch between them. Nothing is kept here between calls, so
 * the page simply asks again after a change.
 */
import { tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { translatorFor } from '../../pages/language'
import { titleIn } from '../../work/titles'
import { open } from '../../work/workItems'
import { newsOf } from '../announcements/index'
import { contentFor } from '../approvals/summary'
import { answerOf } from '../schedule/answers'
import page from './page.js?raw'
import { themeOf, themeRoutes } from './themes'
import style from './page.css?raw'

/** What the member has before him today. */
function today(call: Call) {
  const { backend, member, session } = call
  const { appointments, people, records, workItems, now } = backend
  const tenant = tenantOf(call)
  const t = translatorFor(call)
  // Local midnight by the service's own clock, in seconds: setHours returns milliseconds, while
  // the window handed to between is counted in seconds, 86,400 to a day.
  const start = new Date(now()).setHours(0, 0, 0, 0) / 1000
  return {
    name: people.get(member)?.name,
    theme: themeOf(call),
    spaces: people.spacesOf(member).map(({ id, tenant, shortName }) => ({
      tenant,
      name: shortName,
      isCurrent: id === session.space,
    })),
    appointments: appointments
      .between(member, start, start + 86_400)
      .filter(found => found.tenant === tenant && answerOf(backend, member, found.id) !== 2),
    todos: workItems
      .of(String(member), tenant)
      .filter(({ state }) => state === open)
      .map(item => ({
        id: item.id,
        title: titleIn(item.title, t),
        content: contentFor(call, item),
        createdAt: item.createdAt,
      })),
    tasks: records.list(member, 'task').filter(task => task.tenant === tenant && !task.isDone).length,
    news: newsOf(call).filter(({ readAt }) => !readAt).length,
  }
}

export const workbench = portal('', {
  'GET /': companyPage('工作台', page, style),
  'GET /workbench/today': today,
  ...themeRoutes,
})
