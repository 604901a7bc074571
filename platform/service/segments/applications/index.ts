/*
 * Serves the page of each application and the contents that fill it. One reply joins the sheet to
 * read, what the member has put there, links to other applications and, for meeting rooms, the
 * bookings of a day. What he has put there are his requests where the application has a form in
 * this company, and otherwise his notes where it has a journal. Sign-ups for courses are kept as
 * notes, too.
 */
import { applications } from '../../company/applications'
import { tenantOf } from '../../company/tenantOf'
import type { Sheet } from '../../company/sheets/read'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { languageToRead } from '../../pages/language'
import { formOf } from '../approvals/forms'
import request from '../approvals/request.js?raw'
import { contentFor } from '../approvals/summary'
import { roomsOn } from '../approvals/rooms'
import { addNote, journalOf, nextNote, notesOf } from './journals'
import page from './page.js?raw'
import { hasJoined, sheetOf, titles } from './sheets'

/**
 * Takes what the member has started in this company and keeps what belongs to the application. An
 * item without an outcome is given as open.
 */
const requestsIn = (call: Call, code: string, tenant: string) =>
  call.backend.workItems
    .startedBy(String(call.member), tenant)
    .filter(item => call.backend.workItems.applicationOf(item) === code)
    .map(item => ({
      id: item.id,
      text: contentFor(call, item),
      state: item.outcome || 'open',
      ts: item.createdAt,
    }))

/**
 * Reversed so that the latest note comes first; the answers of one note become lines of a single
 * text.
 */
const notesIn = (call: Call, code: string) =>
  notesOf(call, code)
    .map(({ id, texts, ts }) => ({ id: String(id), text: texts.join('\n'), ts }))
    .reverse()

/** What the member has put there: requests, or notes. Who only reads need not be signed in. */
function ownIn(call: Call, code: string) {
  const tenant = tenantOf(call)
  // A form goes before a journal. With neither, the result is undefined, which adds nothing when
  // contents spreads it.
  const form = formOf(code, tenant)
  if (form) return { fields: form.fields, entries: requestsIn(call, code, tenant) }
  const journal = journalOf(call, code)
  return journal && { journal, next: nextNote(call, code), entries: notesIn(call, code) }
}

/** Where the applications are that a text names in quotes. */
function linksIn(sheet?: Sheet) {
  // As JSON the whole sheet can be searched at once. The curly quotes belong to the match, so
  // “问卷调查” becomes a link and the bare name does not.
  const text = JSON.stringify(sheet ?? '')
  const named = applications('').filter(({ serviceName }) => text.includes(`“${serviceName}”`))
  return Object.fromEntries(named.map(({ serviceName, url }) => [serviceName, url]))
}

function contents(call: Call) {
  const code = call.text('name')
  const sheet = sheetOf(call, code)
  const found = applications(call.backend.url).find(({ serviceCode }) => serviceCode === code)
  // Later parts win over earlier ones, so a field of the sheet replaces one of the same name from
  // above it.
  return {
    code,
    title: found?.serviceName ?? titles[code] ?? '应用',
    ...ownIn(call, code),
    ...sheet,
    links: linksIn(sheet),
    ...(code === 'meeting-rooms' && { rooms: roomsOn(call, call.text('date')) }),
  }
}

/** Signs up for a course, or takes that back. */
function join(call: Call) {
  const { backend, member } = call
  const course = call.text('course')
  const known = hasJoined(call, course)
  // Compares with the first cell of each training row. An unknown course ends in 404 before
  // anything is written, also when a sign-up is to be taken back.
  const isOffered = sheetOf(call, 'training')?.rows.some(({ cells }) => cells[0] === course)
  if (!isOffered) throw new Refusal(404, '该课程已结束')
  if (known) backend.records.remove(member, 'note', known.id)
  else {
    // Notes of different applications and companies share one kind of record, so each carries both
    // to be told apart.
    const note = { application: 'training', tenant: tenantOf(call), texts: [course], ts: backend.now() }
    backend.records.add(member, 'note', note)
  }
  return {}
}

/** The pages of the applications: what they hold, and what the member has put there. */
export const applicationRoutes: Routes = {
  'GET /apps/:name': companyPage('应用', request + page, undefined, languageToRead),
  'GET /apps/:name/contents': open(contents),
  'POST /apps/:name/notes': addNote,
  'POST /apps/training/join': join,
}
