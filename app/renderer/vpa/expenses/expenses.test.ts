/*
 * Checks the expense helpers from outside: rows of bills, opening a bill's page in the browser and
 * on a phone, the costs of a trip, and the texts for staff and standards. The two opening tests go
 * through the real storage code and watch only the border, a spied `postMessage` or a fake mobile
 * client. Environment, address and client are shared by the tests, so whoever changes the address
 * or the client puts it back.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { initParam, resetInitParam } from '../container/initParam'
import { enterEnvironment } from '../environment'
import { fakeMobileClient, leaveMobileClient } from '../testing/fakeMobileClient'
import { getVQYfkBillModel } from './billModel'
import { openBillPage } from './openBillPage'
import { getStaffName } from './staff'
import { standardLines } from './standards'
import { amountParts, orderOf } from './trip'

// Entering drops what an earlier test has set, such as its scene or the phone platform.
beforeEach(() => enterEnvironment({ language: 'zh_CN' }))

it('shows a bill by its kind', () => {
  // The common cost date comes first, so that a case can override it, even with undefined.
  const shown = (bill: object) => getVQYfkBillModel({ dcostdate: '2026-12-21 00:00', ...bill })
  expect(
    shown({
      vinvoicetypecode: '10102',
      pk_consumekind_name: '餐费',
      vcustname: '晨光餐厅',
      nmny: 1234.5,
      duploadtime: '2026-12-22 10:00',
      ibusistatus: 2,
    }),
  ).toMatchObject({
    title: '餐费',
    price: '1,234.5',
    types: ['channel_pu', 'channel_dian'],
    subTitle: '晨光餐厅',
    time: '2026-12-21 | 采12-22',
  })
  // The day comes from the cost date, and only the clock times from these two.
  const times = { vgetontime: '2026-12-21 08:30:00', vgetofftime: '2026-12-21 09:05:00' }
  expect(shown({ vinvoicetypecode: '10500', ...times }).time).toBe('2026-12-21 08:30--09:05')
  expect(shown({ vinvoicetypecode: 'hotel', vbitischanneltype: 'ctripBC' }).types).toEqual(['channel_hotel'])
  // An explicit undefined counts as no date and gives the dashes.
  expect(shown({ vinvoicetypecode: '10105', dcostdate: undefined }).time).toBe('--')
  expect(shown({}).price).toBe('0')
})

it('opens a bill’s page with what was gathered, each value safe in the address', () => {
  enterEnvironment({ scene: 'robot_ai', host: 'https://office.example' })
  resetInitParam()
  // Stubbed, so that nothing is really posted and the message can be read from the call.
  const opened = vi.spyOn(window, 'postMessage').mockImplementation(() => {})
  // One key is usable and the other is the word "null", which must be replaced by a random key.
  history.replaceState(null, '', '?invoiceKey=fromThePage&bxBusiParamsKey=null')
  // The name holds & and #, which would split or end the query if they were not encoded.
  const bustype = JSON.stringify({ pk_billtype: 'znbzbx_travelexpbill', bustype: '7', bustypename: '差旅&#' })
  openBillPage({ bustype, invoiceIds: '["a","b"]', memoapplyIds: '["x"]' }, 'result')
  const { type, data } = opened.mock.calls[0]![0] as { type: string; data: { url: string; values: object } }
  const { pathname, searchParams } = new URL(data.url)
  expect(type).toBe('robot_ai/openBill')
  expect(pathname).toBe(
    '/zavmobileupdate/resources/default/apps/com.business.mobile.bx/expensebill/znbzbx_travelexpbilllist_m.html',
  )
  expect(searchParams.get('transTypeName')).toBe('差旅&#')
  expect(searchParams.get('invoiceKey')).toBe('fromThePage')
  expect(searchParams.get('bxBusiParamsKey')).toMatch(/^\w{20}$/)
  // Both places must hold the values, under the keys that the address names.
  for (const place of ['api_prefs__', 'api_st__QorCC']) {
    const kept = (name: string) => localStorage.getItem(place + searchParams.get(name))
    // The first key leads to the invoices a and b, the second to the applications; the pattern
    // also fixes that order.
    expect([kept('invoiceKey'), kept('bxBusiParamsKey')].join()).toMatch(/a.*b.*memoapplyids/)
    expect(data.values).toHaveProperty(`${place}fromThePage`, kept('invoiceKey'))
  }

  // An unknown type is turned down before anything is sent, so the count below stays at one.
  expect(openBillPage({ bustype: '{"pk_billtype":"unknown"}' }, 'result')).toBe(false)
  expect(opened).toHaveBeenCalledTimes(1)
  expect(initParam.juvHost).toBe('https://office.example')
  opened.mockRestore()
  history.replaceState(null, '', '?')
})

it('leaves to the mobile client what a bill’s page looks for there', () => {
  const { kept, asked } = fakeMobileClient()
  enterEnvironment({ host: 'https://office.example' }, 'JX_APP')
  openBillPage({ bustype: '{"pk_billtype":"znbzbx_busistrip"}', vreason: '回访' }, 'result')
  // Only the reason was given; the other trip fields have no value and are left out.
  const value = '{"vreason":"回访"}'
  // The trip data is the first value handed over, once as a preference and once as storage; the
  // calls for the random key follow.
  expect(kept.mock.calls.slice(0, 2)).toMatchObject([
    [{ key: 'VQ_Data', value }],
    [{ key: 'VQ_Data', data: value, domain: 'QorCC' }],
  ])
  const { action, data } = asked.mock.calls[0]![0] as { action: string; data?: { url: string } }
  expect(action).toBe('robot_open_web_app')
  expect(data?.url).toContain('/znbzbx_busistriplist_m.html')
  leaveMobileClient()
})

// February 30 gives an empty date. The hotel cost "0" gives way to the standard of 500, and 600
// one way counts twice, which makes 500 + 1200 = 1700.
it('reckons what a trip costs, and leaves out days that do not exist', () => {
  const trip = {
    slot_starttime: '2024-02-30',
    slot_endtime: '2024-03-01 09:00',
    slot_traffictype: '高铁',
    estimatedAmountMap: { data: { applyItems: [{ photelMny: '0', pmaxIransMny: 600 }] } },
    travelStandardsVPAInfoMap: { Nhotelstandmny: '500' },
  }
  expect(orderOf(trip)).toMatchObject({
    dbegindate: '',
    denddate: '2024-03-01',
    itranstools: '1',
    nhotelmny: '500',
    ntransmny: '1200',
    nestimatedamount: '1700',
  })
  expect([amountParts('12.5'), amountParts('12')]).toEqual([
    ['12', '50'],
    ['12', '00'],
  ])
})

it('names people and standards as far as they are known', () => {
  expect(getStaffName({ staff_id_name: '张三', org_id_name: '星河', job_id_name: '经理' })).toEqual({
    subTitle: '张三 / 星河 / 经理',
    subPopTitle: '星河 / 经理',
  })
  const price = { currencyType: '¥', value: 500, currencyUnit: '晚' }
  // Two prices without a season in one group: each gets the general season label before it.
  expect(
    standardLines({ commonValueVos: [{ tableVoList: [price, price] }], welfaretypeName: '住宿' }),
  ).toEqual(['住宿', '非淡旺季', '¥500/晚', '非淡旺季', '¥500/晚'])
  expect(standardLines({ value: '经济舱' })).toEqual(['经济舱'])
})
