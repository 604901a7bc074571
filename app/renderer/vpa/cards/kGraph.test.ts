/*
 * Mounts the graph card against a faked service and checks what it opens or sends. show() builds
 * the replies from one theme and one centre node, mounts the card twice, and hands back the
 * recorded orders, the pending address replies and the spies of the client. The tests then click
 * in the second mount and compare.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetInitParam } from '../container/initParam'
import { enterEnvironment } from '../environment'
import { useMsgList } from '../store/messages'
import { cardSurroundings } from '../testing/fakeVpa'
import KGraph from './KGraph.vue'

beforeEach(() => {
  enterEnvironment({ language: 'zh_CN', host: 'https://office.example' })
  resetInitParam()
})

/**
 * vi.mock is moved above the imports, so the spy it uses has to be created by vi.hoisted; an
 * ordinary constant would not exist yet.
 */
const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('../http', () => ({ ask }))

const node = (id: string, values: Record<string, string> = {}) => ({
  id,
  name: id,
  tableId: 'table',
  property: Object.entries(values).map(([name, value]) => ({
    columnId: name,
    columnName: name,
    value: { value },
  })),
})

/**
 * Holds the last mounted card so that the next show() can unmount it first, which lets one test
 * call show() several times.
 */
let shown: ReturnType<typeof mount> | undefined

/** Shows the answer twice, as after a reload of the page. */
async function show(graphTheme: string, centre: object, canCtrlLarge = true) {
  const orders: unknown[] = []
  const replies: ((reply: object) => void)[] = []
  ask.mockImplementation(async ({ url, body }: { url: string; body: unknown }) => {
    // push returns the new length, which is at least 1, so the expression goes on to yield the
    // status object.
    if (url.includes('sendLargeOrder')) return orders.push(body) && { status: 1 }
    // The address request stays open until a test calls the stored function, which lets the tests
    // decide when and in what order replies arrive.
    if (url.includes('decodeLogin')) return new Promise(done => replies.push(done))
    // Three columns, each with a show mode of its own; the centre node's values pick which of them
    // a test exercises.
    const modes = { page: 'link', wiki: 'thirdUrl', app: 'serviceCode' }
    const property = Object.entries(modes).map(([columnId, showMode]) => ({
      columnId,
      viewRule: { showMode, linkJump: 1 },
    }))
    const definition = { graphTheme, node: [{ tableId: 'table', type: 'report', property }] }
    if (url.includes('query/defin')) return { status: 1, result: { canCtrlLarge, data: { g: definition } } }
    const relation = [{ id: 'r', sourceId: 'root', targetId: 'a' }]
    const data = [{ key: 'a', keys: ['a'], node: [node('root'), centre], relation }]
    return { status: 1, result: { limitData: 9, groupedData: [{ appId: 'g', intention: 'NONE', data }] } }
  })
  const { vpa, global } = cardSurroundings({ openAppByServiceCode: vi.fn() })
  useMsgList().addMsg({ id: 'k', data: { modelID: 'KGraph' } })
  const props = { id: 'k', data: { data: { keyword: '销售' } } }
  shown?.unmount()
  const first = mount(KGraph, { props, global })
  // The first mount must finish its requests before it goes; otherwise a menu that it opens could
  // not be told from one opened by the second mount.
  await flushPromises()
  first.unmount()
  const card = (shown = mount(KGraph, { props, global }))
  await flushPromises()
  return { card, orders, replies, openPage: vpa.openPage, openApp: vpa.openAppByServiceCode }
}

it('opens the menu that was asked for, once', async () => {
  const menu = node('a', { kg_node_type: 'mobile_service', app_url: 'https://a.example/leave' })
  // Exactly once, although show() has mounted the card twice.
  expect((await show('INTELLI_MENU', menu)).openPage).toHaveBeenCalledExactlyOnceWith({
    url: 'https://a.example/leave',
  })
  // The same node under another theme must not open by itself.
  expect((await show('REPORT', menu)).openPage).not.toHaveBeenCalled()
})

it('sends a report to the big screen, where there is one', async () => {
  const report = node('a', { page: 'https://a.example/sales' })
  const { card, orders } = await show('REPORT', report)
  const button = () => card.findAll('button').find(one => one.text() === '大屏打开')
  await button()!.trigger('click')
  await flushPromises()
  expect(orders).toEqual([
    {
      nodeId: 'a',
      name: 'a',
      tableId: 'table',
      type: 'report',
      appId: 'g',
      query: '销售',
      address: 'https://a.example/sales',
    },
  ])
  // The button needs both the service's permission, canCtrlLarge, and a node with an address; each
  // check takes one of them away.
  expect((await show('REPORT', report, false)).card.text()).not.toContain('大屏打开')
  expect((await show('REPORT', node('a'))).card.text()).not.toContain('大屏打开')
})

it('opens what a node’s column leads to by a double click: the newest one, once the service knows its address', async () => {
  const { card, replies, openPage } = await show('REPORT', node('a', { wiki: 'https://wiki.example/raw' }))
  // A click with detail 2 is what the browser reports for the second click of a double click.
  const open = () => card.get('[aria-label=a]').trigger('click', { detail: 2 })
  await open()
  await open()
  // Both requests are answered with the same address, yet one page may open: the reply to the
  // older click is dropped.
  for (const reply of replies) reply({ status: 1, result: { targetUrl: 'https://wiki.example/real' } })
  await flushPromises()
  expect(openPage).toHaveBeenCalledExactlyOnceWith({ url: 'https://wiki.example/real' })
  await open()
  // The last stored reply belongs to the newest click; status 0 makes the card show the service's
  // message.
  replies.at(-1)!({ status: 0, msg: '您没有权限' })
  await flushPromises()
  expect(document.body.textContent).toContain('您没有权限')

  // A service code opens the app directly: no address reply is given here.
  const ofApp = await show('REPORT', node('a', { app: 'expenses' }))
  await ofApp.card.get('[aria-label=a]').trigger('click', { detail: 2 })
  expect(ofApp.openApp).toHaveBeenCalledExactlyOnceWith('expenses')
})
