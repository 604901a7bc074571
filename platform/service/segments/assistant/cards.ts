/*
 * Answers a question to the assistant with a card when the question is a known word. The words
 * lead to a table of ready card data, while the calendar words are worked out from the member's
 * agenda. Cards can lead on to each other: what is ticked in one comes back as a new question,
 * which picks the next card. The names of a card's rows can also be read out of it, whatever its
 * layout.
 */
import { isRecord, recordsOf, textOf } from '#common/json'
import { meetingRooms } from '../../company/rooms'
import type { Call } from '../../http/call'
import { agendaCard, meetingCard } from './calendarCards'
import { cardIds } from './cardPackages'
import { robotCardAnswers } from './robotCards/answers'

/**
 * The outer `data` names the model that draws the card; for many models a second `data` inside it
 * holds the content.
 */
export interface Card {
  data: { modelID: number | string; data?: object; [field: string]: unknown }
}

/**
 * A button that opens a page: the client reads the action code and the address from `appParams`.
 */
const action = (text: string, url: string) => ({
  text,
  param: { appParams: { actionCode: 'openurl', params: { url } } },
})

/**
 * The type travels as JSON text and not as an object. The service code is derived from the bill
 * type: "znbzbx_expensebill" gives "znbzbx_expensebilllist".
 */
const billType = (pk_billtype: string, bustypename: string) =>
  JSON.stringify({ pk_billtype, bustype: '2631', bustypename, servicecode: `${pk_billtype}list` })

/**
 * The two entries differ in shape: a hotel invoice has a code, a number and a seller, while a
 * train ticket has places and a departure time in their stead. Their ids are what a claim refers
 * to.
 */
export const bills = [
  {
    id: 'b1',
    vinvoicetypecode: '10102',
    pk_consumekind_name: '住宿费',
    vinvoicecode: '1100',
    vinvoiceno: '20261221',
    vcurrency_currTypeSign: '¥',
    nmny: 860,
    dcostdate: '2026-12-21 00:00:00',
    vcustname: '上海云栖酒店',
  },
  {
    id: 'b2',
    vinvoicetypecode: 'train',
    vinvoicetypename: '火车票',
    vcurrency_currTypeSign: '¥',
    nmny: 553.5,
    dcostdate: '2026-12-22 00:00:00',
    vgetofftime: '2026-12-22 14:05:00',
    vstartaddr: '北京南',
    vdestaddr: '上海虹桥',
  },
]

/**
 * The specification follows from the position, so the first is XH-10 and the fifth XH-50; the
 * first two count as electronic parts and the rest as auxiliary material. A new name put in the
 * middle shifts the codes of those after it.
 */
const goods = ['主控板', '电源', '彩盒', '螺丝', '导热硅脂'].map((name, index) => ({
  name,
  businessData: { name, materialspec: `XH-${index + 1}0`, materialtype: index < 2 ? '电子件' : '辅料' },
}))

/**
 * The name serves as the id too, so two people of the same name would share one. The two standards
 * have different forms: lodging is a table with an amount per night, while transport is plain
 * text.
 */
const staff = (staff_id_name: string, job_id_name: string, hotel: number) => ({
  id: staff_id_name,
  staff_id_name,
  org_id_name: '星河科技',
  dept_id_name: '产品研发部',
  job_id_name,
  staffStandards: [
    {
      name: '住宿',
      tableVoList: [{ welfaretypeName: '一线城市', currencyType: '¥', value: hotel, currencyUnit: '晚' }],
    },
    { name: '交通', value: '高铁二等座，经济舱' },
  ],
})

/**
 * The supplier has a key of its own, so two orders with key '9' belong to the same supplier,
 * whereas a material is keyed by its name. The quantity is fixed text, the price a number.
 */
const order = (pk: string, supplier: string, name: string, natorigtaxprice: number) => ({
  supplier: { pk, name: supplier },
  materiel: { pk: name, name },
  nastnum: '20',
  inputUnit: '件',
  natorigtaxprice,
})

/**
 * Shared by the word 账单, by the follow-up question 505 and by the step after choosing a trip
 * request, so a change here shows in all three.
 */
const billChoice = {
  modelID: 111,
  data: {
    text: '请选择要报销的账单',
    extendParams: { intentionName: 'CommonExpense', type: 'bill' },
    showData: { content: bills },
  },
}

/** Opens the form in which the bills are claimed. */
const claim = (invoiceId: string) => ({
  modelID: 106,
  data: {
    extendParams: { intentionName: 'CommonExpense' },
    content: { showData: { invoiceId, bustype: billType('znbzbx_expensebill', '通用报销单') } },
  },
})

/**
 * Shows the progress while bills are read in. Both the word 采集 and the follow-up question 303 lead
 * here.
 */
const gathering = { modelID: 106, data: { extendParams: { intentionName: 'progressBar' } } }

/** A question that is one of these words is answered with a card. */
const cards = (url: string): Record<string, Card['data']> => ({
  天气: {
    modelID: 117,
    data: {
      text: '北京今天多云，出门记得添衣',
      showData: { minTemp: '-4', maxTemp: '6', city: '北京', weatherDescription: '多云' },
    },
  },
  同事: {
    modelID: 15,
    data: {
      text: '找到这些同事',
      title: { text: '联系人' },
      content: {
        showData: {
          listData: ['李四', '王五', '赵六', '孙雨桐', '周子墨', '郑浩然'].map(name => ({
            image: '',
            name,
            describe: '产品研发部',
          })),
        },
      },
    },
  },
  电话: {
    modelID: 16,
    data: {
      text: '李四的联系方式如下',
      title: { text: '联系人' },
      content: {
        showData: {
          people: {
            vltUserId: 'u2001',
            memberId: '2001',
            name: '李四',
            phone: '138****2001',
            department: '产品研发部',
            company: '星河科技',
            email: 'lisi@xinghe.example',
          },
          buttons: [
            { id: 'send_chat', param: { appParams: { actionCode: 'chat', params: {} } } },
            { id: 'call_phone', param: { appParams: { actionCode: 'call', params: {} } } },
          ],
        },
      },
    },
  },
  会议室: {
    modelID: 103,
    data: {
      text: '',
      showData: {
        title: { text: '请选择会议室' },
        content: {
          showData: {
            listData: meetingRooms.map(name => ({ name, itemclickParam: { text: name } })),
          },
        },
      },
    },
  },
  列表: {
    modelID: 102,
    data: {
      text: '您想查看哪一项？',
      showData: {
        title: { text: '选择时间' },
        content: { showData: { listData: ['今天', '明天', '下周'].map(name => ({ name })) } },
      },
    },
  },
  打卡: {
    modelID: 18,
    data: {
      text: '打开考勤',
      cardAction: { param: { appParams: { actionCode: 'opensignin', params: {} } } },
    },
  },
  打开报销: {
    modelID: 18,
    data: {
      text: '正在为您打开费用报销',
      cardAction: {
        param: {
          appParams: { actionCode: 'robot_open_origin_app', params: { serviceCode: 'expenses' } },
        },
      },
    },
  },
  采购: {
    modelID: 1,
    vpaUIResourceID: 'rqc_create_purchase_order',
    data: {
      content: {
        showData: {
          params: [
            order('9', '远航电子', '主控板', 128.5),
            order('10', '晨光包装', '彩盒', 2.3),
            order('9', '远航电子', '电源', 36),
          ],
        },
      },
    },
  },
  物料: {
    modelID: 1,
    vpaUIResourceID: 'mobilebuyPu_materielist',
    data: {
      extendParams: { materielList: JSON.stringify(goods) },
      showData: { title: { text: '找到这些物料，请选择' }, content: { modelData: { row: 3 } } },
    },
  },
  故障: {
    modelID: 1,
    vpaUIResourceID: 'rqc_report_bug',
    data: {
      text: '已为您找到这台设备，请确认后登记。',
      extendParams: { code: 'ZC-20417', info: '12 层打印机卡纸' },
      showData: { content: { showData: { listData: [{ name: '登记' }] } } },
    },
  },
  出差: {
    modelID: 106,
    data: {
      extendParams: { intentionName: 'travelApply', travelApplyTitle: '出差申请' },
      content: {
        showData: {
          slot_starttime: '2027-01-05 09:00',
          slot_endtime: '2027-01-07 18:00',
          fromCityInfo: { id: 'bj', name: '北京' },
          toCityInfo: { id: 'sh', name: '上海' },
          slot_traffictype: '火车',
          slot_reason: '客户现场支持',
          budgetProjectMap: { id: 'p1', name: '{"zh_CN":"2.0 版本"}' },
          estimatedAmountMap: { data: { applyItems: [{ photelMny: '1000', pmaxIransMny: '553.5' }] } },
          travelStandardsVPAInfoMap: { Ntrafficemny: '120', Ntotalwelfaremny: '300' },
          bustype: billType('znbzbx_busistrip', '出差申请单'),
        },
      },
    },
  },
  报销: claim('["b1"]'),
  账单: billChoice,
  // what the card of 采集 asks once the bills are read
  505: billChoice,
  申请单: {
    modelID: 111,
    data: {
      text: '请选择出差申请单',
      extendParams: { intentionName: 'CommonExpense', type: 'apply' },
      showData: { content: [{ id: 'a1', vapplyname: '上海客户现场支持', code: 'CC20261221' }] },
    },
  },
  上传: { modelID: 106, data: { extendParams: { intentionName: 'uploadFiles' } } },
  采集: gathering,
  // what the card of 上传 asks once the service has the picture
  303: gathering,
  标准: {
    modelID: 112,
    data: {
      extendParams: { intentionName: 'travelStandard' },
      text: '差旅标准',
      showData: { content: [staff('张三', '产品经理', 500), staff('李四', '前端工程师', 450)] },
    },
  },
  推荐: {
    modelID: 118,
    data: {
      extendParams: { intentionName: 'feikongshanglv' },
      title: '猜您喜欢',
      recommend: [
        { code: 'businessTravelReq', name: '申请出差' },
        { code: 'overtimeTaxi', name: '加班打车' },
      ],
    },
  },
  订餐: {
    modelID: 1,
    vpaUIResourceID: cardIds.lunch,
    data: {
      text: '今天的午餐',
      dishes: [
        { name: '番茄牛腩饭', price: 22, left: 12 },
        { name: '清炒时蔬 & 豆腐', price: 16, left: 30 },
        { name: '红烧排骨饭', price: 24, left: 0 },
      ],
    },
  },
  班车: {
    modelID: 1,
    vpaUIResourceID: cardIds.shuttle,
    data: {
      text: '今天还有三班车',
      site: `${url}/`,
      departures: [
        { time: '18:30', line: '地铁西二旗站', seats: 3 },
        { time: '19:30', line: '地铁西二旗站', seats: 18 },
        { time: '20:30', line: '回龙观', seats: 25 },
      ],
      riders: ['李四', '王五', '赵六'].map((name, index) => ({ id: String(2001 + index), name })),
    },
  },
  团队: { modelID: 1, vpaUIResourceID: cardIds.team, data: { text: '李四的团队', person: '李四' } },
  ...robotCardAnswers,
  图谱: { modelID: 114, data: { keyword: '李四', kgid: 'people', syct: '1' } },
  李四的电话: { modelID: 114, data: { keyword: '李四的电话', kgid: 'people', syct: '1' } },
})

/**
 * Undefined means that no card fits and the question needs another kind of answer. The order
 * matters little for fixed words, but the ticked choices carry a count and so need patterns, not
 * the table.
 */
export function cardFor(call: Call, question: string): Card | undefined {
  const { url } = call.backend
  // The table is built anew for each question, since some of its links contain the backend's
  // address. Spaces around the question are ignored, but otherwise the word has to match exactly.
  const [word, known] = [question.trim(), cards(url)]
  // the ids of what was ticked in a card
  if (/^已选择\d+个账单$/.test(word)) return { data: claim(call.text('customCollectData')) }
  // A chosen trip request leads to the choice of bills, and the bills ticked there lead to the
  // claim: "已选择1个出差申请单", then "已选择2个账单", then the form.
  if (/^已选择\d+个出差申请单$/.test(word)) return { data: billChoice }
  if (word === '日程') return agendaCard(call)
  // The button is handed in from here, as the meeting card itself knows nothing of addresses.
  if (word === '会议')
    return meetingCard(call, [action('查看日程', `${url}/sorrel-ec-schedule/zul-wh/schedule/index.html`)])
  // Looks at own keys only, so a question such as "constructor" finds no card.
  return Object.hasOwn(known, word) ? { data: known[word]! } : undefined
}

/** What the rows of a card are called, however deep they lie in it. */
export function rowsOf(card: unknown): string[] {
  // Text, numbers and empty values end the descent with no rows, which is what lets the search run
  // over every value of a card.
  if (!isRecord(card)) return []
  // A row is called by its `name`, or by its `title` where there is no name, as with calendar
  // entries.
  const rows = recordsOf(card.listData).map(({ name, title }) => textOf(name ?? title))
  // The first level with rows ends the search on its branch; without any, the values are searched
  // in turn and their results joined. The card for 列表 gives 今天, 明天 and 下周 from several levels
  // down.
  return rows.length ? rows : Object.values(card).flatMap(rowsOf)
}
