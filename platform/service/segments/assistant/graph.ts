/*
 * Answers the graph queries of the assistant's pages from fixed tables and the member list. A
 * definition request tells which graphs there are and how their node tables are shown. A query
 * then returns one group for the people and one for the application menus, both made by the same
 * small builders for nodes, properties and relations. A menu entry announces its submenu in
 * subCount, and a separate request for that node brings the children. No graph is stored between
 * requests, so node ids have to come out the same whenever they are built.
 */
import { departments, members } from '../../company/people'
import { type Call, isFields } from '../../http/call'
import type { Routes } from '../../http/routes'
import { graphPages } from '../graphPage/routes'

const answer = (result: unknown) => ({ status: 1, result })

const column = (columnId: string, viewRule: object = {}) => ({ columnId, viewRule })
/**
 * The tableId and columnId values here are repeated by the node builders below, so 'person' or
 * '邮箱' has to be spelled alike in both places.
 */
const tables = [
  {
    tableId: 'person',
    type: 'user',
    name: '员工',
    viewConfig: { color: '#4c78c4', textColor: '#fff' },
    property: [column('user_id', { viewShow: 0 }), column('邮箱', { emptyShow: 0 })],
  },
  {
    tableId: 'department',
    type: '',
    name: '部门',
    viewConfig: { color: '#c98f35', textColor: '#fff' },
    property: [],
  },
  {
    tableId: 'document',
    type: '',
    name: '文档',
    viewConfig: { color: '#7d6cba', textColor: '#fff' },
    property: [column('地址', { showMode: 'thirdUrl', linkJump: 1 })],
  },
  {
    tableId: 'app',
    type: '',
    name: '应用',
    viewConfig: { color: '#2b9088', textColor: '#fff' },
    property: ['kg_node_type', 'kg_service_code', 'app_url'].map(id => column(id, { viewShow: 0 })),
  },
]

/** A graph of the people, and a tree of what the company's applications offer. */
const definitions = {
  people: { graphTheme: 'REPORT', graphName: '同事', supportQueryColumnIds: ['姓名'] },
  menus: { graphTheme: 'INTELLI_MENU', graphName: '应用' },
}

/**
 * Id, name and label of a column are one string, so a new wording also changes the id that the
 * tables above refer to.
 */
const property = (columnName: string, value: string) => ({
  columnId: columnName,
  columnName,
  name: columnName,
  type: 'text',
  value: { value, name: value },
})

/**
 * One row of the member list, read by position; its last place is an index into departments.
 */
type Member = (typeof members)[number]

/**
 * Member 1001 becomes node p1001, the form that relations must use as well. A name that occurs in
 * the query is marked red in its property, while the node's own name stays plain. Ids from 3000 on
 * get an empty mail address.
 */
const personNode = ([id, name, account, title, department]: Member, query: string) => ({
  id: `p${id}`,
  name,
  tableId: 'person',
  subCount: 0,
  authFlag: 1,
  searchByKeyword: true,
  property: [
    property('user_id', `u${id}`),
    property('姓名', query.includes(name) ? `<span class ='red'>${name}</span>` : name),
    property('职位', title),
    property('部门', departments[department]),
    property('电话', `1380000${id}`),
    property('邮箱', id < 3000 ? `${account}@xinghe.example` : ''),
  ],
})

/**
 * The id is made of table and name, so two nodes of one table must differ in name.
 */
const simpleNode = (tableId: string, name: string, ...more: ReturnType<typeof property>[]) => ({
  id: `${tableId}-${name}`,
  name,
  tableId,
  subCount: 0,
  authFlag: 1,
  property: [property('名称', name), ...more],
})

/**
 * The id joins both ends, so a second relation between the same two nodes in the same direction
 * would get the same id.
 */
const relation = (sourceId: string, targetId: string, name: string) => ({
  id: `${sourceId}-${targetId}`,
  sourceId,
  targetId,
  name,
  tableId: name,
})

/** Everybody of a person's department stands around him, with what they work on. */
function people(query: string, url: string) {
  // With several names in the query, the order of the member list decides, not that of the query.
  // Without any, the first member stands in the middle, so the list must not be empty.
  const found = members.find(([, name]) => query.includes(name)) ?? members[0]!
  // Compares the rows themselves, not the names, so a namesake in the department still counts as a
  // colleague.
  const colleagues = members.filter(member => member !== found && member[4] === found[4])
  const key = `p${found[0]}`
  const department = simpleNode('department', departments[found[4]])
  const guide = simpleNode('document', '新人手册', property('地址', `${url}/static/apps/knowledge`))
  const node = [...[found, ...colleagues].map(person => personNode(person, query)), department, guide]
  const relations = [
    ...colleagues.map(([id]) => relation(key, `p${id}`, '同事')),
    relation(key, department.id, '属于'),
    relation(department.id, guide.id, '编写'),
  ]
  // The order of this list decides when a query names several attributes: one with both 邮箱 and 电话
  // gives 电话. Without a hit nextKey is undefined and drops out of the JSON.
  const nextKey = ['电话', '邮箱', '职位'].find(name => query.includes(name))
  const intention = nextKey ? 'FIND_NODE_ATTR' : 'NONE'
  const data = [{ key, keys: [key], node, relation: relations }]
  return { appId: 'people', intention, nextKey, answers: [], data }
}

/** With the code of the application, where there is one. */
const menuEntries: [name: string, serviceCode?: string][] = [
  ['考勤', 'attendance'],
  ['请假', 'leave'],
  ['加班'],
  ['出差', 'travel'],
  ['报销', 'expenses'],
  ['借款'],
  ['采购', 'suppliers'],
  ['合同', 'contracts'],
  ['印章', 'seals'],
  ['会议室', 'meeting-rooms'],
  ['访客', 'visitors'],
  ['车辆', 'cars'],
]

/** What hangs below some of them. */
const submenus: Record<string, string[]> = {
  出差: ['出差申请', '机票预订', '酒店预订'],
  报销: ['通用报销', '差旅报销', '发票夹'],
}

/**
 * subCount comes from the submenu of that name: 3 for 出差, 0 for 考勤.
 */
const menuNode = (url: string, id: string, name: string, serviceCode = '') => ({
  id,
  name,
  tableId: 'app',
  subCount: submenus[name]?.length ?? 0,
  authFlag: name === '印章' ? 0 : 1,
  property: [
    property('名称', name),
    property('kg_node_type', 'web_service'),
    property('kg_service_code', serviceCode),
    property('app_url', `${url}/`),
  ],
})

/**
 * The submenu is found by the node's name; its id just prefixes those of the children. So m3 with
 * 出差 gives m3-0 to m3-2, and a name without a submenu gives empty lists.
 */
function children({ query: { nodeId = '', nodeName = '' }, backend }: Call) {
  const names = submenus[nodeName] ?? []
  const node = names.map((name, index) => menuNode(backend.url, `${nodeId}-${index}`, name))
  return answer([{ node, relation: node.map(({ id }) => relation(nodeId, id, '')) }])
}

function menus(url: string) {
  // Ids follow the place in menuEntries, so the keys m4 and m3 below mean 报销 and 出差. An entry
  // inserted before them would shift both.
  const entries = menuEntries.map(([name, serviceCode], index) =>
    menuNode(url, `m${index}`, name, serviceCode),
  )
  const relations = entries.map(({ id }) => relation('root', id, ''))
  // a single hit would open at once
  const data = [
    { key: '', keys: ['m4', 'm3'], node: [menuNode(url, 'root', '办公'), ...entries], relation: relations },
  ]
  return { appId: 'menus', intention: 'NONE', answers: [], data }
}

/**
 * A query that is not a string counts as empty, which centres the people graph on the first
 * member. The menus are the same for any query.
 */
const query = ({ fields, backend }: Call) => {
  const groups = [
    people(typeof fields.query === 'string' ? fields.query : '', backend.url),
    menus(backend.url),
  ]
  const groupedData = groups.map(group => ({ ...group, totalData: group.data.length }))
  return answer({ limitData: 20, groupedData })
}

/** The company's knowledge graph. */
export const graphRoutes: Routes = {
  ...graphPages,
  'GET /kg/graph/atlas/query/defin': () => {
    // Turns the definitions into an object keyed by graph id, with the full list of tables under
    // each graph.
    const data = Object.entries(definitions).map(([id, graph]) => [
      id,
      { ...graph, node: tables, relation: [] },
    ])
    return answer({ canCtrlLarge: false, data: Object.fromEntries(data) })
  },
  'POST /kg/graph/atlas/kqa/query': query,
  'GET /kg/graph/atlas/query/single': children,
  'POST /kg/common/decodeLogin': ({ fields }) =>
    answer({ targetUrl: isFields(fields) ? fields.address : '', openWay: 'BROWSER' }),
}
