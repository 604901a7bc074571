/*
 * Draws robot answers with components from a library that the service hosts. The library is
 * fetched once and shared through a promise; modelCode picks the component, and an answer marked
 * "online" goes to webCard instead. A missing component leaves the plain text, while a failed load
 * gives a card that can try again.
 */
import { type Component, defineComponent, h } from 'vue'
import { fieldsOf, own, textOf } from '#common/json'
import { initParam } from '../../container/initParam'
import { logger } from '../../log'
import { __shared } from '../../shared'
import type { AnswerItem } from '../../types'
import { type ChosenCard, plainAnswer } from '../chooseCard'
import SimpleText from '../SimpleText/index.vue'
import { loadCSS, loadCode, registerModule } from './loadCode'
import MissingCard from './MissingCard.vue'
import { sealed } from './sealed'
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

/**
 * Keeping the promise, not its result, lets cards that appear together share one download.
 */
let library: Promise<Library> | undefined

async function fetchLibrary(): Promise<Library> {
  const place = `${initParam.host}/ombra-aip-vpa/zul-wh/websdk/static/robotCard`
  loadCSS(`${place}.css`)
  const module = await loadCode(`${place}.umd.js`)
  // The script may leave its library as a global, as a default export or as the module itself;
  // they are tried in that order.
  const found = ((globalThis as { robotCard?: Library }).robotCard ?? module.default ?? module) as Library
  registerModule(`${__shared.NS}robotCard`, found)
  return found
}

/** A card of the service's library for robots. Without one for it the answer's text has to do. */
export async function robotCard(item: AnswerItem): Promise<ChosenCard> {
  const { id, data } = item
  const { modelCode, vpaWebUIResourceData, planTxt } = data
  if (modelCode === 'online') return webCard(id, fieldsOf(vpaWebUIResourceData), data)
  const showData = fieldsOf(data.showData ?? fieldsOf(fieldsOf(data.data).content).showData)
  const text = textOf(planTxt) || textOf(showData.text)
  try {
    library ??= fetchLibrary()
    // A modelCode without an entry in the table is drawn as PlainTextCard.
    const component = (await library)[own(members, modelCode) ?? 'PlainTextCard']
    if (!component) return plainAnswer(id, text)
    // The answer's fields are spread last and so replace computed ones of the same name.
    const props = { showData, containerWidth: containerWidth(), ...data }
    if (!planTxt) return inBubble(component, props)
    // Sealed once, outside the render function: sealing can make a new object, and Vue would mount
    // the card afresh if its type changed between renders.
    const card = sealed(component)
    const both = () => [
      h(SimpleText, { id, data: { text: textOf(planTxt) } }),
      h('div', { style: { margin: '12px 0 0 36px' } }, [h(card, props)]),
    ]
    return { component: defineComponent({ name: 'RobotCard', render: both }), props: {} }
  } catch (error) {
    // A rejected promise must not stay here, or each later try would fail with it.
    library = undefined
    logger.error('机器人卡片库加载失败', { error })
    return { component: MissingCard, props: { entry: id, text, load: () => robotCard(item) } }
  }
}
