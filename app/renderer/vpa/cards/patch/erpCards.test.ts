/*
 * Covers the ERP cards: the grouping and wording of order lines, the button that opens an order's
 * page, and the button that registers a bug. The grouping is tested as a plain function, the two
 * cards are mounted with a faked client.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { enterEnvironment } from '../../environment'
import { useMsgList } from '../../store/messages'
import { cardSurroundings } from '../../testing/fakeVpa'
import { partiesOf } from './orderLines'
import RqcCreatePurchaseOrder from './RqcCreatePurchaseOrder.vue'
import RqcReportBug from './RqcReportBug.vue'

beforeEach(() => enterEnvironment({ language: 'zh_CN' }))

it('groups the lines of an order by supplier, whatever their keys are called', () => {
  const line = (pk: string, goods: string, natorigtaxprice: unknown) => ({
    supplier: { pk, name: `供应商${pk}` },
    materiel: { name: goods },
    nastnum: '12吨',
    inputUnit: '吨',
    natorigtaxprice,
  })
  // "constructor" is also a property that ordinary objects inherit, so a careless lookup would
  // find something there before the first line is added. The prices cover text, a fraction and a
  // whole number.
  const lines = [line('constructor', '钢板', '面议'), line('9', '螺丝', 12.5), line('constructor', '角钢', 3)]
  // Supplier 9 comes first although its line is second, because number-like keys of an object are
  // listed before the others.
  expect(partiesOf(lines, false)).toEqual([
    { name: '供应商9', goods: [{ name: '螺丝', quantity: '12吨 吨*12.50' }] },
    {
      name: '供应商constructor',
      goods: [
        { name: '钢板', quantity: '12吨 吨*面议' },
        { name: '角钢', quantity: '12吨 吨*3.00' },
      ],
    },
  ])
  // A custom order shows no price, and the unit is taken out of "12吨" before it is added again
  // after a space.
  expect(partiesOf(lines, true)[0]?.goods[0]?.quantity).toBe('数量：12 吨')
})

it.each([
  [{}, 0, '未能打开单据'],
  [{ url: '/order?id=1' }, 1, ''],
])('opens the page of an order, or says that there is none: %j', async (more, times, said) => {
  // Messages land in the body outside the mounted card, and the last check compares its whole
  // text, so leftovers of the previous case must go.
  document.body.innerHTML = ''
  const { global, vpa } = cardSurroundings()
  const order = { props: { id: 'order', data: { data: {}, ...more }, record: {} }, global }
  const buttons = mount(RqcCreatePurchaseOrder, order).findAll('.buttons button')
  await buttons.at(-1)!.trigger('click')
  expect(vpa.openPage).toHaveBeenCalledTimes(times)
  expect(document.body.textContent).toBe(said)
})

it('waits with its button for the answer, also when a first try has failed', async () => {
  const { global, vpa } = cardSurroundings()
  const messages = useMsgList()
  messages.addMsg({ id: 'bug', data: { modelID: 1 } })
  const showData = { content: { showData: { listData: [{ name: '登记' }] } } }
  const card = mount(RqcReportBug, { props: { id: 'bug', data: { data: { showData } } }, global })
  const button = () => card.get('.buttons button')
  await button().trigger('click')
  expect(button().text()).toBe('登记中...')
  // Stands for a failed first try: the button's status is set back and an error message follows in
  // the list. The second click must again show the waiting text.
  messages.setBtnStatus({ id: 'bug', status: '0' })
  messages.addMsg({ data: { modelID: 1, text: '出错了' } })
  await card.vm.$nextTick()
  await button().trigger('click')
  expect(vpa.sendMessage).toHaveBeenLastCalledWith({ msg: '登记', needConfirm: 'bug' })
  expect(button().text()).toBe('登记中...')
})
