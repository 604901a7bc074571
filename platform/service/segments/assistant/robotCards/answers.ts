/*
 * Maps the word of a question to a ready card answer, made once on loading. Most entries name
 * their card by a model code, and one names it by the address of its script and style. Both duty
 * entries share one table, so a change to it shows in either form.
 */
import * as operations from '../../../company/operations'

/** Answers that the library draws, by the question. */
const robotCard = (modelCode: string, showData: object, more: object = {}) => ({
  modelID: 201,
  modelCode,
  showData,
  ...more,
})

const duty = {
  title: '本周值班',
  columns: ['日期', '值班人', '电话'],
  rows: operations.duty,
}
/**
 * Has no ending, since .umd.js and .css are added below; robotCardRoutes serves files of these two
 * names.
 */
const script = '/ombra-aip-vpa/zul-wh/websdk/static/robotCard'

export const robotCardAnswers = {
  值班: robotCard('table_system', duty, { planTxt: '本周的值班安排如下' }),
  // the same table, as an answer names a card by its address
  值班表: {
    modelID: 106,
    text: '本周的值班安排如下',
    vpaWebUIResourceData: {
      jsUrl: `${script}.umd.js`,
      cssUrl: `${script}.css`,
      sectionName: 'robotCard.TableCard',
      resourceCode: 'duty',
      resourceName: 'TableCard',
    },
    data: { content: { showData: duty } },
  },
  缺陷: robotCard('echarts_system', {
    title: '各模块未关闭的缺陷',
    bars: [
      { name: '消息', value: 12 },
      { name: '文件', value: 7 },
      { name: '会议', value: 3 },
    ],
  }),
  访客: robotCard('form_system', { title: '访客登记', fields: ['姓名', '公司', '到访时间'], button: '提交' }),
  班次: robotCard('list_select', { title: '想换到哪个班次？', options: ['早班', '中班', '晚班'] }),
  培训: robotCard('list_multiple_select', {
    title: '想参加哪些培训？',
    options: ['新人入职', '安全与合规', '演讲表达'],
    button: '报名',
  }),
}
