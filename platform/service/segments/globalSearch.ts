import { outsiders } from '../company/organisation'
import type { Call } from '../http/call'
import { portal } from '../http/routes'
import { type Entry, nameOf } from '../library/entries'
import { offeredTo } from './applicationCentre'
import { person } from './colleagues'
import { filtered, wholeHits } from './library/lists'
import { rowOf } from './library/place'

/** Where a document lies, as the search counts the places. */
const origins = { group: 2, own: 3, project: 4 }

function originOf({ library }: Entry): number {
  if (library.startsWith('member-')) return origins.own
  return /^\d+$/.test(library) ? origins.group : origins.project
}

const documentOf = (call: Call, entry: Entry) => ({
  ...rowOf(call, entry),
  dataFrom: originOf(entry),
  navigationList: call.backend.library.entries
    .above(entry)
    .toReversed()
    .map(({ title }) => ({ title })),
  fewContent: '',
  deleteFlag: 0,
})

/** The first hits whole, and of the others what a list needs to have its length. */
function findDocuments(call: Call) {
  const keyword = call.text('keyword')
  const origin = Number(call.text('fileFrom'))
  const hits = call.backend.library.entries
    .everywhere()
    .filter(entry => nameOf(entry).includes(keyword) && (!origin || originOf(entry) === origin))
  const list = filtered(call, hits).map((entry, place) => {
    const title = entry.title.replace(keyword, () => `<em>${keyword}</em>`)
    return place < wholeHits ? { ...documentOf(call, entry), title } : { fid: entry.fid, title }
  })
  return { list }
}

/** Some come as texts, as from the service's own index. */
function findApplications(call: Call) {
  const found = [...offeredTo(call).values()].filter(({ serviceName }) =>
    serviceName.includes(call.text('keywords')),
  )
  const size = Number(call.text('size')) || 10
  const page = found.slice(Number(call.text('page')) * size).slice(0, size)
  const content = page.map((application, place) => {
    const record = { id: application.serviceCode, ...application }
    return place % 4 === 3 ? JSON.stringify(record) : record
  })
  return { data: { content } }
}

/** What the client's search of everything asks for, beside people and departments. */
export const globalSearch = portal('', {
  'GET /sorrel-ec-contacts/contacts/user/web/searchOuter': call =>
    outsiders.kinds
      .flatMap(({ members }) => members)
      .flatMap(id => call.backend.people.get(id) ?? [])
      .filter(({ name }) => name.includes(call.text('keywords')))
      .map(person),
  'GET /ombra-apcom-workbench/fullText/search': findApplications,
  'GET /sorrel-ec-file/rest/v3/pc/search/whole': findDocuments,
  'POST /sorrel-ec-file/rest/v3/pc/search/whole/next': call => {
    const found = call.texts('fidList').flatMap(fid => call.backend.library.entries.get(fid) ?? [])
    return { list: filtered(call, found).map(entry => documentOf(call, entry)) }
  },
  'GET /sorrel-ec-file/rest/v3/pc/menu/getGlobalSearchDomainMenu': () => ({
    domainMenuInfo: [
      { menuName: '群文档', menuNameUS: 'Group documents', menuNameTW: '群文檔', fileFrom: origins.group },
      {
        menuName: '项目文档',
        menuNameUS: 'Project documents',
        menuNameTW: '項目文檔',
        fileFrom: origins.project,
      },
      { menuName: '我的文档', menuNameUS: 'My documents', menuNameTW: '我的文檔', fileFrom: origins.own },
    ],
  }),
  'GET /sorrel-ec-link/subscrib/pc/subscribList': call => ({
    pubAcctDisplayVos: call.backend.accounts
      .all()
      .filter(({ id, name }) => !/^(ipa|claw)_/.test(id) && name.includes(call.text('keyword')))
      .map(({ id, name, description, photo }) => {
        const [space] = call.backend.people.spacesOf(call.member)
        return {
          pubAccId: `${id}.${space?.id}`,
          pubAccName: name,
          desc: description,
          icon: photo,
          szId: String(space?.id),
          szName: space?.shortName,
        }
      }),
  }),
})
