import { type Component, defineComponent, h } from 'vue'
import { fieldsOf, own, textOf } from '#common/json'
import { initParam } from '../../container/initParam'
import { logger } from '../../log'
import { __shared } from '../../shared'
import { type AnswerItem } from '../../types'
import { type ChosenCard, plainAnswer } from '../chooseCard'
import SimpleText from '../SimpleText/index.vue'
import { loadCSS, loadCode, registerModule } from './loadCode'
import { containerWidth, inBubble, webCard } from './webCard'

type Library = Readonly<Record<string, Component>>

/** What the service's library calls its cards. */
const members: Readonly<Record<string, string>> = {
  form_system: 'FormCard',
  table_system: 'TableCard',
  echarts_system: 'EchartsCard',
  plainText_system: 'PlainTextCard',
  list_multiple_select: 'VPAListMultipleCard',
  list_select: 'VPAListSelectCard',
}

let library: Promise<Library> | undefined

async function fetchLibrary(): Promise<Library> {
  const place = `${initParam.host}/ombra-aip-vpa/zul-wh/websdk/static/robotCard`
  loadCSS(`${place}.css`)
  const module = await loadCode(`${place}.umd.js`)
  const found = ((globalThis as { robotCard?: Library }).robotCard ?? module.default ?? module) as Library
  registerModule(`${__shared.NS}robotCard`, found)
  return found
}

/** A card of the service's library for robots. Without it the answer's text has to do. */
export async function robotCard({ id, data }: AnswerItem): Promise<ChosenCard> {
  const { modelCode, vpaWebUIResourceData, planTxt } = data
  if (modelCode === 'online') return webCard(fieldsOf(vpaWebUIResourceData), data)
  const showData = fieldsOf(data.showData ?? fieldsOf(fieldsOf(data.data).content).showData)
  const text = plainAnswer(id, textOf(planTxt) || textOf(showData.text))
  try {
    library ??= fetchLibrary()
    const component = (await library)[own(members, modelCode) ?? 'PlainTextCard']
    if (!component) return text
    const card = inBubble(component, { showData, containerWidth: containerWidth(), ...data })
    if (!planTxt) return card
    const both = () => [h(SimpleText, { id, data: { text: textOf(planTxt) } }), h(card.component)]
    return { component: defineComponent({ name: 'RobotCard', render: both }), props: {} }
  } catch (error) {
    library = undefined
    logger.error('机器人卡片库加载失败', { error })
    return text
  }
}
