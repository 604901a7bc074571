/*
 * Mounts the knowledge graph view with invented data and checks what a user sees and what the page
 * around it is told. Each test goes through `show`, which resets the shared environment, replaces
 * `window.open`, answers requests from a mock and waits until the view has settled. Ready answers
 * come in as `groupedData`; tests that set it to undefined make the view search for itself.
 * Mounted views are collected and removed after each test, together with the stubbed globals.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { initParam } from '../container/initParam'
import { enterEnvironment } from '../environment'
import type { GraphInputs } from './inputs'
import KnowledgeGraphView from './KnowledgeGraphView.vue'

/**
 * `more` is spread last, so it can replace the plain value: the mail column swaps its empty string
 * for an array of two addresses.
 */
const property = (columnId: string, value: string, more = {}) => ({
  columnId,
  columnName: columnId,
  name: columnId,
  value: { value, name: value },
  ...more,
})
const node = (id: string, tableId: string, ...columns: object[]) => ({
  id,
  name: id,
  tableId,
  property: columns,
  searchByKeyword: true,
})
/**
 * One group is one graph in the list. `appId` picks its entry in `definitions`, and `centre` must
 * be the id of one of `nodes`.
 */
const group = (appId: string, centre: string, nodes: object[]) => ({
  appId,
  intention: 'NONE',
  data: [{ key: centre, keys: [centre], node: nodes, relation: [] }],
})

const link = { viewRule: { showMode: 'thirdUrl', linkJump: 1 } }
/**
 * Keyed by `appId`. `viewShow: 0` keeps `user_id` off the card although it is still reported to
 * the page, and `emptyShow: 0` drops a row only because its value is empty.
 */
const definitions = {
  a: {
    graphName: '人员',
    supportQueryColumnIds: ['简介'],
    node: [
      {
        tableId: 'doc',
        name: '文档',
        viewConfig: { color: '#00f' },
        property: [{ columnId: '地址', ...link }],
      },
      {
        tableId: 'person',
        name: '员工',
        property: [
          { columnId: 'user_id', viewRule: { viewShow: 0 } },
          { columnId: '传真', viewRule: { emptyShow: 0 } },
        ],
      },
    ],
  },
  b: { graphName: '项目', node: [{ tableId: 'project', name: '立项' }] },
}
/**
 * Two columns are empty on purpose: 传真 has the `emptyShow` rule and vanishes, 电话 has none and
 * keeps its row. The markup in 简介 has a space before the equals sign, which the card has to cope
 * with.
 */
const zhang = node(
  '张三',
  'person',
  property('user_id', 'u1'),
  property('简介', "负责<span class ='red'>发布</span>和<span class ='bolderRed'>回归</span>"),
  property('传真', ''),
  property('邮箱', '', { type: 'array', value: [{ value: 'a@x.example' }, { value: 'b@x.example' }] }),
  property('电话', ''),
)
/**
 * This address differs from the one that `decodeLogin` returns, so a test can tell which of them
 * was opened.
 */
const guide = node('手册', 'doc', property('地址', 'https://wiki.example/raw'))
const groups = [group('a', '张三', [guide, zhang]), group('b', '官网', [node('官网', 'project')])]

const opened = vi.fn()
const mounted: { unmount: () => void }[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing out its items, so no view is unmounted twice.
  for (const one of mounted.splice(0)) one.unmount()
  vi.unstubAllGlobals()
})

/** A page of the service that has its answers already. */
async function show(
  inputs: GraphInputs = {},
  answer: unknown = { status: 1, result: { data: definitions } },
  language = 'zh_CN',
) {
  // `initParam` is one object shared by all tests here, so the key is removed before each mount.
  Reflect.deleteProperty(initParam, 'juvHost')
  enterEnvironment({ language })
  // `mockReset` returns the mock itself, so one expression forgets earlier calls and installs it
  // again after `afterEach` has taken the stub away.
  vi.stubGlobal('open', opened.mockReset())
  // Only the link decoder has an answer of its own; any other address gets `answer`, whatever was
  // asked.
  const requestFun = vi.fn(async ({ url }: { url: string }) =>
    url.endsWith('common/decodeLogin')
      ? { status: 1, result: { targetUrl: 'https://wiki.example/real', openWay: 'BROWSER' } }
      : answer,
  )
  const onGraphChange = vi.fn()
  // `inputs` comes last and wins, even with undefined. A test that passes its own `requestFun`
  // must watch that one, since the mock returned below is then never called.
  const props = { groupedData: groups, switchGraph: true, kgid: 'all', requestFun, onGraphChange, ...inputs }
  const view = mount(KnowledgeGraphView, { props, attachTo: document.body })
  mounted.push(view)
  await flushPromises()
  return { view, requestFun, onGraphChange }
}

// The document has no `user_id` and so is not among the persons; the second graph holds nobody and
// reports an empty list rather than staying silent. The value "1" of the select is an index, so it
// means the second graph.
it('explains the colours, leads to the other graphs, and tells whom each one holds', async () => {
  const { view, onGraphChange } = await show()
  const legend = () => view.findAll('footer li').map(item => item.text())
  expect(legend()).toEqual(['文档', '员工'])
  expect(view.findAll('option').map(option => option.text())).toEqual(['1 人员', '2 项目'])
  expect(onGraphChange).toHaveBeenLastCalledWith({ appId: 'a', data: [{ id: '张三', user_id: 'u1' }] })
  await view.get('select').setValue('1')
  expect(legend()).toEqual(['立项'])
  expect(onGraphChange).toHaveBeenLastCalledWith({ appId: 'b', data: [] })
  await view.findAll('.turn')[1]!.trigger('click')
  expect(legend()).toEqual(['文档', '员工'])
})

// The card of the centre is open from the start, without a click. Both marked pieces carry the
// class `red`, and the bolder one has `bolderRed` in addition.
it('shows what is known of the chosen node, with what a search has found', async () => {
  const { view } = await show()
  const card = () => view.find('.property-card')
  const rows = card().findAll('dl > div')
  expect(rows.map(row => row.text())).toEqual(['简介负责发布和回归', '邮箱a@x.exampleb@x.example', '电话'])
  expect(
    card()
      .findAll('.red')
      .map(piece => [piece.text(), piece.classes('bolderRed')]),
  ).toEqual([
    ['发布', false],
    ['回归', true],
  ])
  await card().get('header button').trigger('click')
  expect(card().exists()).toBe(false)
  await view.get('[aria-label=手册]').trigger('click', { detail: 1 })
  expect(card().get('h3').text()).toBe('手册')
})

// `detail` is the browser's count of clicks in a row: with 1 the node is only chosen, with 2 its
// link is followed. The two addresses at the end stem from the double click and from the card.
it('asks the service where a link leads in truth, from the node and from its card', async () => {
  const { view, requestFun } = await show()
  await view.get('[aria-label=手册]').trigger('click', { detail: 1 })
  expect(opened).not.toHaveBeenCalled()
  await view.get('[aria-label=手册]').trigger('click', { detail: 2 })
  await flushPromises()
  expect(requestFun.mock.lastCall?.[0]).toMatchObject({
    param: { address: 'https://wiki.example/raw', nodeId: '手册', tableId: 'doc', appId: 'a' },
  })
  await view.get('.property-card .link').trigger('click')
  await flushPromises()
  expect(opened.mock.calls.map(([address]) => address)).toEqual(Array(2).fill('https://wiki.example/real'))
})

it('shows what hangs below a menu in the place of what stood around it', async () => {
  // `subCount` is what the service says hangs below a menu. 办公 claims 2 and has 2 relations, so it
  // offers nothing; 报销 claims 1 and has none, which makes the single `.unfold`.
  const menu = (id: string, subCount = 0) => ({ ...node(id, 'app'), subCount })
  const relation = (sourceId: string, targetId: string) => ({ id: targetId, sourceId, targetId })
  const requestFun = async ({ url }: { url: string }) =>
    url.endsWith('query/single')
      ? { status: 1, result: [{ node: [menu('发票')], relation: [relation('报销', '发票')] }] }
      : { status: 1, result: { data: { m: { graphTheme: 'INTELLI_MENU', node: [] } } } }
  const relations = [relation('办公', '报销'), relation('办公', '请假')]
  const data = [{ key: '请假', node: [menu('办公', 2), menu('报销', 1), menu('请假')], relation: relations }]
  const { view } = await show({ groupedData: [{ appId: 'm', intention: 'NONE', data }], requestFun })
  const names = () => view.findAll('[role=button]').map(one => one.attributes('aria-label'))
  expect(names()).toEqual(['办公', '报销', '请假'])
  expect(view.findAll('.unfold')).toHaveLength(1)
  await view.get('.unfold').trigger('click')
  await flushPromises()
  // The parent 办公 stays, the sibling 请假 gives way and the fetched child 发票 comes in.
  expect(names()).toEqual(['办公', '报销', '发票'])
})

it('answers a keyword, or shows the graph of a document by its code', async () => {
  const asked: Record<string, object> = {}
  const found = [group('A1', '报销单', [node('报销单', 'project')])]
  // Parameters are kept under the path behind `/kg/`, so both rounds below can be checked by
  // address, in whatever order the requests went out.
  const requestFun = async ({ url, param }: { url: string; param: object }) => {
    asked[url.split('/kg/')[1]!] = param
    if (/defin|define/.test(url)) return { status: 1, result: { data: definitions } }
    return { status: 1, result: url.endsWith('show') ? found : { groupedData: found, limitData: 9 } }
  }
  const [onSearch, setActiveUrl] = [vi.fn(), vi.fn()]
  const own = { groupedData: undefined, kgid: 'vpa', requestFun, onSearch, setActiveUrl }
  // The query sent must be `resolved_text`, not the typed `text`.
  const keyword = JSON.stringify([{ text: 'bx', resolved_text: '报销' }])
  await show({ ...own, keyword, max: 20 })
  expect(asked['graph/atlas/kqa/query']).toMatchObject({
    syncreticCode: 'vpa',
    query: '报销',
    returnNum: null,
    isMobile: 0,
    algoRetList: [{ confidenceValue: '', hitType: '', nodeId: '', score: 0 }],
  })
  expect(onSearch.mock.lastCall?.[0]).toHaveLength(1)
  // The keyword is encoded twice: the first byte of 报 becomes %E6, and then its percent sign turns
  // into %25, giving %25E6.
  expect(setActiveUrl.mock.lastCall?.[0]).toMatch(
    /front\/syctsearch\/vpa\?dcjudge=&activeAppId=A1&search=%25E6%258A%25A5%25E9%2594%2580$/,
  )
  await show({ ...own, graphFlag: true, graphCode: 'doc', ids: ['7'], tenantId: 't', level: 2 })
  // `toEqual` rather than `toMatchObject`, so an additional parameter would fail here.
  expect(asked['graph/external/electricdoc/show']).toEqual({
    graphCode: 'doc',
    ids: ['7'],
    tenantId: 't',
    level: 2,
  })
  expect(asked['graph/external/electricdoc/tabledefine']).toEqual({ graphCode: 'doc', tenantId: 't' })
})

it('speaks the language of the portal around it', async () => {
  vi.stubGlobal('lang', { langType: 'idid' })
  // Four nodes against `max: 3` force a cut: the centre, one other and the sign for more are
  // drawn, and that sign supplies "Lagi".
  const nodes = Array.from({ length: 4 }, (_, index) => node(`n${index}`, 'project'))
  const found = {
    ...group('b', 'n0', nodes),
    intention: 'WHO',
    answers: [{ name: '官网', tableId: 'project' }],
  }
  const requestFun = async ({ url }: { url: string }) => ({
    status: 1,
    result: url.includes('defin') ? { data: definitions } : { groupedData: [found] },
  })
  const own = { groupedData: undefined, switchGraph: false, keyword: '谁', max: 3, requestFun }
  // The empty language leaves the choice to the stubbed `lang` of the portal.
  const { view } = await show(own, undefined, '')
  expect(view.text()).toMatch(/Menjawab: 官网.*Lagi.*View Graph/s)
})

// The three mounts depend on their order. The groups are given, so the definitions are the one
// thing to ask for: a failed answer is not kept, a good one serves the next view too.
it('asks once how graphs are drawn, and again after a failure', async () => {
  const first = await show({}, { status: 0, msg: '忙' })
  expect(first.view.text()).toContain('忙')
  const second = await show()
  expect(second.requestFun).toHaveBeenCalledOnce()
  expect((await show()).requestFun).not.toHaveBeenCalled()
})
