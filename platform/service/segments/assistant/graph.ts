import { members } from '../../company/people'
import { type Call, isFields } from '../../http/call'
import { type Routes } from '../../http/routes'

const answer = (result: unknown) => ({ status: 1, result })

const tables = [
  { tableId: 'person', type: 'user', name: '员工', viewConfig: { color: '#4c78c4', textColor: '#fff' } },
  { tableId: 'app', type: '', name: '应用', viewConfig: { color: '#2b9088', textColor: '#fff' } },
].map(table => ({ ...table, property: [] }))

/** A graph of the people, and a tree of what the company's applications offer. */
const definitions = {
  people: { graphTheme: 'REPORT', graphName: '同事' },
  menus: { graphTheme: 'INTELLI_MENU', graphName: '应用' },
}

const property = (columnName: string, value: string) => ({
  columnId: columnName,
  columnName,
  name: columnName,
  type: 'text',
  value: { value, name: value },
})

const personNode = ([id, name]: readonly [number, string, ...unknown[]]) => ({
  id: `p${id}`,
  name,
  tableId: 'person',
  subCount: 0,
  authFlag: 1,
  property: [property('user_id', `u${id}`), property('电话', `1380000${id}`)],
})

/** Everybody of a person's department stands around him. */
function people(query: string) {
  const found = members.find(([, name]) => query.includes(name)) ?? members[0]!
  const colleagues = members.filter(member => member !== found && member[4] === found[4])
  const [key, node] = [`p${found[0]}`, [found, ...colleagues].map(person => personNode(person))]
  const relation = colleagues.map(([id]) => ({
    id: `r${id}`,
    sourceId: key,
    targetId: `p${id}`,
    name: '同事',
    tableId: 'colleague',
  }))
  return { appId: 'people', intention: 'NONE', answers: [], data: [{ key, keys: [key], node, relation }] }
}

const menuNames = [
  '考勤',
  '请假',
  '加班',
  '出差',
  '报销',
  '借款',
  '采购',
  '合同',
  '印章',
  '会议室',
  '访客',
  '车辆',
]

function menus(url: string) {
  const menuNode = (id: string, name: string) => ({
    id,
    name,
    tableId: 'app',
    subCount: 0,
    authFlag: name === '印章' ? 0 : 1,
    property: [property('kg_node_type', 'mobile_service'), property('app_url', `${url}/`)],
  })
  const node = [menuNode('root', '办公'), ...menuNames.map((name, index) => menuNode(`m${index}`, name))]
  const relation = menuNames.map((_name, index) => ({
    id: `mr${index}`,
    sourceId: 'root',
    targetId: `m${index}`,
    name: '',
    tableId: 'menu',
  }))
  return {
    appId: 'menus',
    intention: 'NONE',
    answers: [],
    data: [{ key: 'm4', keys: ['m4'], node, relation }],
  }
}

const query = ({ fields, backend }: Call) => {
  const groups = [people(typeof fields.query === 'string' ? fields.query : ''), menus(backend.url)]
  const groupedData = groups.map(group => ({ ...group, totalData: group.data.length }))
  return answer({ limitData: 20, groupedData })
}

/** The company's knowledge graph. */
export const graphRoutes: Routes = {
  'GET /kg/graph/atlas/query/defin': () => {
    const data = Object.entries(definitions).map(([id, graph]) => [
      id,
      { ...graph, node: tables, relation: [] },
    ])
    return answer({ canCtrlLarge: false, data: Object.fromEntries(data) })
  },
  'POST /kg/graph/atlas/kqa/query': query,
  'GET /kg/graph/atlas/query/single': () => answer([{ node: [], relation: [] }]),
  'POST /kg/common/decodeLogin': ({ fields }) =>
    answer({ targetUrl: isFields(fields) ? fields.address : '', openWay: 'BROWSER' }),
}
