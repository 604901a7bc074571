/*
 * Checks how an answer about a graph becomes a picture, and what its nodes and hits open. The
 * builders at the top make small groups in the shape that the service module declares; `drawn`
 * sends one through `resultsOf` and `graphOf`, and the tests look at the resulting nodes and
 * edges, or pass them on to the layout, the lines or the mounted canvas. Labels, filters and
 * targets are checked by calling their functions directly.
 */
import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { beforeEach, expect, it } from 'vitest'
import { resetInitParam } from '../container/initParam'
import { enterEnvironment } from '../environment'
import { billFilter } from './billFilter'
import { readDefinitions } from './definitions'
import GraphCanvas from './GraphCanvas.vue'
import { type Places, fitting, placesOf } from './layout'
import { linesOf } from './lines'
import { getLabelName, graphOf } from './lists'
import { targetOf } from './openNode'
import { resultsOf } from './results'
import { type GraphGroup, type GraphNode, readKeyword } from './service'

// The sign for further nodes is expected in Chinese below, so the language is set before each
// test.
beforeEach(() => enterEnvironment({ language: 'zh_CN' }))

/**
 * The name equals the id, so the canvas test can find nodes by id through their labels. A column's
 * name also serves as its shown name.
 */
const node = (id: string, values: Record<string, string> = {}): GraphNode => ({
  id,
  name: id,
  tableId: 't',
  property: Object.entries(values).map(([columnName, value]) => ({
    columnName,
    name: columnName,
    value: { value },
  })),
})
/**
 * The name is part of the id, so two relations between the same pair stay distinct as long as
 * their names differ.
 */
const relation = (sourceId: string, targetId: string, name = '') => ({
  id: sourceId + targetId + name,
  sourceId,
  targetId,
  name,
})
/**
 * A star: `n0` is the root and leads to each of the others. `more` is spread last, so a test can
 * replace the hits altogether, as those that call `group(0, { hits })` do.
 */
const group = (count: number, more: Partial<GraphGroup> = {}): GraphGroup => {
  const nodes = Array.from({ length: count }, (_, index) => node(`n${index}`))
  const relations = nodes.slice(1).map(({ id }) => relation('n0', id))
  const hits = [{ key: 'n0', keys: ['n0'], nodes, relations }]
  return { appId: 'g', intention: 'NONE', answers: [], attributes: [], hits, hasMore: false, ...more }
}
const drawn = (given: GraphGroup, isMenu = false, pages = {}) => {
  // The key `g` has to match the `appId` of the group. Without a menu the theme is `false`, which
  // `readDefinitions` takes for an ordinary graph.
  const [definition] = Object.values(
    readDefinitions({ data: { g: { graphTheme: isMenu && 'INTELLI_MENU' } } }),
  )
  // Takes the first result for granted. A group that yields none has to go to `resultsOf`
  // directly, as the test for attributes does.
  return graphOf(resultsOf([given], { g: definition! })[0]!, definition, { pages, max: 16 })
}

it('shows at most 16 nodes, with a sign that there are more', () => {
  expect(drawn(group(15)).nodes).toHaveLength(15)
  // The sign counts towards the 16: of 16 nodes 15 are drawn, and the sign takes the last place.
  const cut = drawn(group(16))
  expect(cut.nodes).toHaveLength(16)
  expect(cut.nodes.at(-1)).toMatchObject({ id: '__morenode', lines: ['更多'] })
  expect(cut.edges.at(-1)).toMatchObject({ source: 'n0', target: '__morenode' })
})

it('turns the children of a menu around, page by page', () => {
  const children = (page: number) =>
    drawn(group(13), true, { n0: page })
      .nodes.filter(({ isRoot, moreOf }) => !isRoot && !moreOf)
      .map(({ id }) => id)
  expect(children(0)).toHaveLength(7)
  expect(children(1).slice(0, 2)).toEqual(['n1', 'n2'])
  // Of 12 children each page shows 7: `n1` and `n2` stay and 5 others change, so two pages cover 2
  // + 5 + 5 = 12.
  expect(new Set([...children(0), ...children(1)]).size).toBe(12)
})

it('puts further children of a menu where the last ones stood, and moves nothing else', async () => {
  const canvas = mount(GraphCanvas, { props: { graph: drawn(group(13), true, { n0: 0 }) } })
  await nextTick()
  const places = () =>
    new Map(canvas.findAll('.node').map(one => [one.attributes('aria-label'), one.attributes('transform')]))
  const before = places()
  await canvas.setProps({ graph: drawn(group(13), true, { n0: 1 }) })
  const after = places()
  // Sorted, the positions are compared without regard to which node has them: the new children
  // must fill exactly the places that became free.
  expect([...after.values()].toSorted()).toEqual([...before.values()].toSorted())
  const stayed = [...after.keys()].filter(name => before.has(name))
  expect(stayed).toEqual(['n0', 'n1', 'n2', '更多'])
  expect(stayed.filter(name => after.get(name) !== before.get(name))).toEqual([])
})

// A pair counts by its direction: the two relations from a to b share a line and join their names
// with a comma, while the one from b to a has its own. Both are curved.
it('draws one line for each pair, with all its names', () => {
  const nodes = ['a', 'b'].map(id => node(id))
  const relations = [relation('a', 'b', '认识'), relation('a', 'b', '汇报'), relation('b', 'a', '管理')]
  const { edges } = drawn(group(0, { hits: [{ key: 'a', keys: [], nodes, relations }] }))
  expect(edges.map(({ label, isCurved }) => [label, isCurved])).toEqual([
    ['认识,汇报', true],
    ['管理', true],
  ])
})

it('answers a question for attributes with their values, or not at all', () => {
  const asked = (values: Record<string, string>) => {
    const hits = [{ key: 'p', keys: [], nodes: [node('p', values)], relations: [] }]
    return resultsOf([group(0, { hits, intention: 'FIND_NODE_ATTR', attributes: ['电话'] })], {})
  }
  expect(asked({ 电话: '123', 部门: '研发' })[0]?.attrAnswers).toEqual([{ name: '电话', value: '123' }])
  // Without a value for the attribute asked for, the whole result is dropped, not just its answer.
  expect(asked({})).toEqual([])
})

it('gives every node a place of its own, the same each time, and fills its frame with many', () => {
  const frame = { width: 340, height: 300 }
  for (const count of [1, 3, 9, 16]) {
    const graph = drawn(group(count))
    const places = placesOf(graph, frame)
    const seen = graph.nodes.map(({ id }) => places[id]!)
    // A second call must give equal places, so a layout that depends on chance would fail here.
    expect(placesOf(graph, frame)).toEqual(places)
    for (const [index, one] of seen.entries()) {
      // Starting after `index` compares each pair once and no node with itself.
      for (const other of seen.slice(index + 1)) {
        expect(Math.hypot(one.x - other.x, one.y - other.y)).toBeGreaterThan(55)
      }
    }
    expect(fitting(places, frame).scale).toBeGreaterThan(0.8)
  }
})

it('writes the name of a relation where no node and no other name covers it', () => {
  const nodes = ['a', 'b', 'c'].map(id => node(id))
  const relations = [relation('a', 'b', '供货'), relation('a', 'c', '付款')]
  const graph = drawn(group(0, { hits: [{ key: 'a', keys: [], nodes, relations }] }))
  // Only x is compared, rounded. It is enough here, as the names can be told apart by how far
  // along the line they stand.
  const namesOf = (places: Places) => linesOf(graph, places).map(({ name }) => name && Math.round(name.x))
  const [a, b] = [
    { x: 0, y: 0 },
    { x: 150, y: 0 },
  ]
  // The way from a to c is upright here, so its name has x 0. With c at 300 the middle would be
  // 150, right on b, and the name moves on to 222; with the lines almost on top of each other it
  // moves back to 52, away from the other name at 77.
  expect(namesOf({ a, b, c: { x: 0, y: 300 } })).toEqual([77, 0])
  // b stands in the middle of the way to c
  expect(namesOf({ a, b, c: { x: 300, y: 0 } })).toEqual([77, 222])
  // both lines run together
  expect(namesOf({ a, b, c: { x: 150, y: 9 } })).toEqual([77, 52])
})

// The same four characters stay whole at 12 and break after the third at 10. Latin letters stay
// together, and what does not fit on the second line ends in dots.
it.each([
  ['知识图谱', 12, ['知识图谱']],
  ['知识图谱', 10, ['知识图', '谱']],
  ['人力资源管理', 12, ['人力资', '源管理']],
  ['客户CRM系统', 12, ['客户', 'CRM系...']],
  ['差旅报销单', 12, ['差旅', '报销单']],
])('breaks the label %s at %d px', (name, size, lines) => {
  expect(getLabelName(name, size)).toEqual(lines)
})

it('opens a list of documents with what the question said of it', () => {
  const item = (field_name: string, value: object | undefined, more = {}) => ({
    field_name,
    queryvalue: value ? [value] : [],
    ...more,
  })
  const value = { dataId: 7, name: '张三', code: 'C7' }
  // One item for each way to choose a value: the id by default, the name where `ref_return` asks
  // for it, the code for an enumeration, and the text where there is neither id nor name. The last
  // has no value and is left out, so five items give four conditions.
  const items = [
    item('maker', value),
    item('owner', value, { ref_return: 'name' }),
    item('state', value, { enum_type: 'bill' }),
    item('note', { text: '加急' }),
    item('date', undefined),
  ]
  expect(billFilter({ items }).basicVOs.map(({ field, value1 }) => [field, value1])).toEqual([
    ['maker', 7],
    ['owner', '张三'],
    ['state', 'C7'],
    ['note', '加急'],
  ])
})

it('opens what a node stands for, and no address that runs code', () => {
  // The relative address `/p` below is completed with this host.
  enterEnvironment({ host: 'https://office.example' })
  resetInitParam()
  const service = { kg_node_type: 'mobile_service', kg_service_code: 's1' }
  expect(targetOf(node('a', { user_id: 'u1' }))).toEqual({ userId: 'u1' })
  expect(targetOf(node('a', { ...service, app_url: 'https://a.example/x' }))).toEqual({
    url: 'https://a.example/x',
  })
  // An address that is refused does not end the search: the node falls back to its service code,
  // which the https address above had taken precedence over.
  expect(targetOf(node('a', { ...service, app_url: 'javascript:alert(1)' }))).toEqual({ serviceCode: 's1' })
  expect(targetOf(node('a', { kg_node_type: 'mobile_page', app_url: '/p' }))).toEqual({
    url: 'https://office.example/p',
  })
  // With `authFlag` 0 the node leads nowhere, although its service code alone would be enough.
  expect(targetOf({ ...node('a', service), authFlag: 0 })).toBeUndefined()
  expect(readKeyword('[{"text":"a","resolved_text":"b"}]').query).toBe('b')
})
