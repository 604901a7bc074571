import type { Call } from '../../http/call'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { open } from '../../work/workItems'
import { answerOf } from '../schedule/answers'
import page from './page.js?raw'
import { themeOf, themeRoutes } from './themes'
import style from './page.css?raw'

/** What the member has before him today. */
function today(call: Call) {
  const { backend, member, session } = call
  const { appointments, notices, people, records, workItems, now } = backend
  const me = String(member)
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
      .filter(({ id }) => answerOf(backend, member, id) !== 2),
    todos: workItems
      .of(me)
      .filter(({ state }) => state === open)
      .map(({ id, title, content, createdAt }) => ({ id, title, content, createdAt })),
    tasks: records.list(member, 'task').filter(({ isDone }) => !isDone).length,
    news: notices.of(me, 'notify_app').filter(({ category, readAt }) => category === 'news' && !readAt)
      .length,
  }
}

export const workbench = portal('', {
  'GET /': companyPage('工作台', page, style),
  'GET /workbench/today': today,
  ...themeRoutes,
})
