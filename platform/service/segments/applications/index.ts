import { applications } from '../../company/applications'
import { type Call, isFields } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { forms } from '../approvals/forms'
import request from '../approvals/request.js?raw'
import { contentsOf, journals, titles } from './contents'
import page from './page.js?raw'

/** A request that was made in the application, or a note. */
function entriesOf({ backend, member }: Call, code: string) {
  if (Object.hasOwn(forms, code)) {
    return backend.workItems
      .startedBy(String(member))
      .filter(item => backend.workItems.applicationOf(item) === code)
      .map(({ id, content, outcome, createdAt }) => ({
        id,
        text: content,
        state: outcome || 'open',
        ts: createdAt,
      }))
  }
  return backend.records
    .list(member, 'note')
    .filter(note => note.application === code)
    .map(({ id, texts, ts }) => ({ id: String(id), text: texts.join('\n'), ts }))
    .reverse()
}

function contents(call: Call) {
  const code = call.text('name')
  const found = applications(call.backend.url).find(({ serviceCode }) => serviceCode === code)
  return {
    code,
    title: found?.serviceName ?? titles[code] ?? '应用',
    names: found?.serviceNameMultiLangText,
    fields: Object.hasOwn(forms, code) ? forms[code]!.fields : undefined,
    journal: Object.hasOwn(journals, code) ? journals[code] : undefined,
    // who only reads need not be signed in
    entries: Object.hasOwn(forms, code) || Object.hasOwn(journals, code) ? entriesOf(call, code) : [],
    ...contentsOf(code),
  }
}

function note(call: Call) {
  const application = call.text('name')
  const fields = Object.hasOwn(journals, application) ? journals[application]! : undefined
  if (!fields) throw new Refusal(404, '应用不存在或已停用')
  const given = isFields(call.fields.values) ? call.fields.values : {}
  const texts = fields.map(name => `${name}：${String(given[name] ?? '').slice(0, 2000)}`)
  call.backend.records.add(call.member, 'note', { application, texts, ts: call.backend.now() })
  return {}
}

/** The pages of the applications: what they hold, and what the member has put there. */
export const applicationRoutes: Routes = {
  'GET /apps/:name': companyPage('应用', request + page),
  'GET /apps/:name/contents': open(contents),
  'POST /apps/:name/notes': note,
}
