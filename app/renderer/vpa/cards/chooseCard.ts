/*
 * Turns one answer item into a Vue component with its props. chooseCard tries the sources in a
 * fixed order: the robot library for modelID 201, a card named by its address, a card of an ERP
 * intent, a package named by its id, and then the client's own cards through builtIn. The remote
 * modules import helpers from here, and are themselves imported only when an answer needs them. A
 * result of undefined means that nothing is drawn, whereas an error tip is a card like the others.
 */
import type { Component } from 'vue'
import { type Fields, fieldsOf, isRecord, own, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { logger } from '../log'
import { pageText } from '../pageText'
import { __shared } from '../shared'
import type { AnswerItem, CardProps, ModelId } from '../types'
import { cardPropsOf } from './cardProps'
import { cardPathOf } from './map'
import ErrorTip from './parts/ErrorTip.vue'
import { findCard } from './registry'
import SimpleText from './SimpleText/index.vue'

export interface ChosenCard {
  component: Component
  props: object
}

export const errorTip = (text: string): ChosenCard => ({ component: ErrorTip, props: { text } })

export const plainAnswer = (id: string, text: string): ChosenCard => ({
  component: SimpleText,
  props: { id, modelID: 'SimpleText', data: { text } } satisfies CardProps,
})

/** One of the client's own cards, by its path. */
async function cardAt(
  path: string,
  props: CardProps,
  modelID: ModelId | undefined = props.modelID,
): Promise<ChosenCard> {
  // A path without a file and a failed import both end in the error tip below; only the failed
  // import is logged.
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

async function builtIn(item: AnswerItem, step = 2): Promise<ChosenCard | undefined> {
  const { modelID } = item.data
  if (typeof modelID !== 'number' && typeof modelID !== 'string') {
    return plainAnswer(item.id, pageText('没有找到可用的组件哦'))
  }
  const props = cardPropsOf(item, step)
  const found = cardPathOf(modelID, props.data)
  // The two failures stay apart: "nothing" leaves the page empty, "unknown" shows the user an
  // error tip.
  if (found === 'nothing') return undefined
  if (found === 'unknown') return errorTip(`modelID [${modelID}] can't find local component.`)
  return cardAt(found.path, props)
}

/** Intents of the ERP system have cards of their own. */
const ofIntent: Readonly<Record<string, string>> = {
  rqc_create_purchase_order: 'patch/RqcCreatePurchaseOrder',
  rqc_sales_order: 'patch/RqcCreatePurchaseOrder',
  rqc_custom_purchase_order: 'patch/RqcCreatePurchaseOrder',
  rqc_report_bug: 'patch/RqcReportBug',
  mobilebuyPu_materielist: 'patch/RqcMaterielList',
}

/** Graphs of performance management are drawn by a card that the service gives out, by the stage. */
const graphPackages = {
  prod: '1769269377811087365',
  daily: '1774141829275451399',
  pre: '1789682008872452104',
  test: '1781157477850021897',
}
const stages = ['daily', 'test', 'pre'] as const
/**
 * The first stage whose name occurs in the host wins, so "pre.example" gives "pre"; a host with
 * none of the three counts as "prod".
 */
export const getEvn = () => stages.find(stage => initParam.host.includes(stage)) ?? 'prod'

/** Which downloaded card, or which intent, an entry asks for. */
export function remoteCardOf({ data }: AnswerItem): string {
  // For these graphs the stage's package id replaces whatever vpaUIResourceID says.
  const isGraph = data.modelID === 114 && fieldsOf(data.data).componentType === 'EPM'
  return isGraph ? graphPackages[getEvn()] : textOf(data.vpaUIResourceID)
}

/** What draws an entry. Nothing for an answer that no card is for. */
export async function chooseCard(item: AnswerItem): Promise<ChosenCard | undefined> {
  const { modelID, vpaWebUIResourceData: resource, data: answer } = item.data
  const answerResource = fieldsOf(answer).vpaWebUIResourceData
  if (modelID === 201) {
    const { robotCard } = await import('./remote/robotCard')
    return robotCard(item)
  }
  if ((modelID === 106 && isRecord(resource)) || isRecord(answerResource)) {
    const { webCard } = await import('./remote/webCard')
    // With modelID 106 the item's own resource goes before one nested in its answer. The owner is
    // passed on because webCard reads showData and text from it.
    const owner: Fields = modelID === 106 && isRecord(resource) ? item.data : fieldsOf(answer)
    return webCard(item.id, fieldsOf(owner.vpaWebUIResourceData), owner)
  }
  const remote = remoteCardOf(item)
  // A letter marks the name of an intent, such as "rqc_report_bug"; package ids are digits alone.
  // An intent without an entry in the table draws nothing.
  if (/[a-z]/i.test(remote)) {
    const path = own(ofIntent, remote)
    return path ? cardAt(path, cardPropsOf(item), remote) : undefined
  }
  if (!remote) return builtIn(item)
  __shared.__lastRID = remote
  const { packagedCard } = await import('./remote/packagedCard')
  return packagedCard(remote, cardPropsOf(item, 1.2), () => builtIn(item, 1.2))
}
