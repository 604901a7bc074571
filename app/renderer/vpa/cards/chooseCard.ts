import { type Component } from 'vue'
import { logger } from '../log'
import { type AnswerItem, type CardProps, type ModelId } from '../types'
import { cardPropsOf } from './cardProps'
import ErrorTip from './parts/ErrorTip.vue'
import { cardPathOf } from './map'
import { findCard } from './registry'
import SimpleText from './SimpleText/index.vue'

export interface ChosenCard {
  component: Component
  props: object
}

export const errorTip = (text: string): ChosenCard => ({ component: ErrorTip, props: { text } })

export const plainAnswer = (id: string, text: string): ChosenCard => ({
  component: SimpleText,
  props: { id, data: { text } } satisfies CardProps,
})

/** One of the client's own cards, by its path. */
export async function cardAt(
  path: string,
  props: CardProps,
  modelID: ModelId | undefined,
): Promise<ChosenCard> {
  const load = findCard(path)
  if (load) {
    try {
      return { component: (await load()).default, props }
    } catch (error) {
      logger.error('智能助手卡片加载失败', { path, error })
    }
  }
  return errorTip(`Loading component card fail. modelID [${modelID}] `)
}

/** What draws an entry. Nothing for an answer that no card is for. */
export async function chooseCard(item: AnswerItem): Promise<ChosenCard | undefined> {
  const { modelID } = item.data
  if (modelID === undefined) return plainAnswer(item.id, '没有找到可用的组件哦')
  const props = cardPropsOf(item, 2)
  const found = cardPathOf(modelID, props.data)
  if (found === 'nothing') return undefined
  if (found === 'unknown') return errorTip(`modelID [${modelID}] can't find local component.`)
  return cardAt(found.path, props, modelID)
}
