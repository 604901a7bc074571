import { ownTenant, tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import page from './page.js?raw'

const account = 'notify_app'

/** The partner has none of its own. */
export const newsOf = (call: Call) =>
  tenantOf(call) === ownTenant
    ? call.backend.notices.of(String(call.member), account).filter(({ category }) => category === 'news')
    : []

/** What the company tells its members. It reaches them as notices, too, and is read in both places at once. */
export const announcements = portal('/sorrel-ec-announce', {
  'GET /zul-wh/announcement/index.html': companyPage('企业公告', page),
  'GET /announcements/list': call =>
    newsOf(call).map(({ id, title, content, createdAt, readAt }) => ({
      id,
      title,
      content,
      createdAt,
      isRead: readAt > 0,
    })),
  'POST /announcements/read': call => {
    call.backend.notices.mark(String(call.member), account, true, [call.text('id')])
    return {}
  },
})
