import { fromJson } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { DBManager } from '#im/database'
import type { RiskCategoryItem } from './riskItem'
import { type Tagged, isChecked, todoTagIds, todoTagNames } from './tags'

export const allRisks = 'all'
export const riskCheck = '-1'

/** Behind one that stands for them all. */
const headed = (items: RiskCategoryItem[]): RiskCategoryItem[] =>
  items.length ? [{ key: allRisks, label: lang('全部') }, ...items] : []

/** The marks that the company uses; empty while there are none to choose. Nothing when the service does not say. */
export async function getRiskCategoryItems(): Promise<RiskCategoryItem[] | undefined> {
  const reply = await serviceApi.todoCenter.getTagInfoList({ withNumber: 1 })
  if (isError(reply) || reply.flag !== 0 || !Array.isArray(reply.result)) return
  logger.info({ message: '获取风险分类项成功', extra: { res: reply } })
  const items = reply.result
    .filter(tag => tag && tag.enable !== 0 && tag.enable !== false)
    .map(({ id, tagName = '', count, tagColor }) => ({
      key: String(id ?? ''),
      label: tagName,
      count: typeof count === 'number' ? count : undefined,
      tagColor: String(id) === riskCheck ? undefined : tagColor || undefined,
    }))
    .filter(({ key, label }) => key && label)
  return headed(items)
}

/** Each space has marks of its own. */
const keptAs = () => `todo_risks_${vuexBridge.getLogonUser()?.qz_id ?? ''}`

/** Keeps them for the next opening. */
export const keepRiskCategoryItems = (items: RiskCategoryItem[]) =>
  DBManager.manager.saveCache({
    keyword: keptAs(),
    value: JSON.stringify(items.filter(({ key }) => key !== allRisks)),
  })

/** Nothing before the first ones are kept. */
export async function readRiskCategoryItems(): Promise<RiskCategoryItem[] | undefined> {
  const kept = fromJson((await DBManager.manager.readCache({ keyword: keptAs() })) ?? '')
  return Array.isArray(kept) ? headed(kept as RiskCategoryItem[]) : undefined
}

/** What is offered as urgent: every kind of risk. */
export function selectPriorityRiskItems(items: RiskCategoryItem[]): RiskCategoryItem[] {
  const found = items.filter(({ key }) => key !== riskCheck)
  return found.some(({ key }) => key !== allRisks) ? found : []
}

export const findRiskCheckItem = (items: RiskCategoryItem[]) => items.find(({ key }) => key === riskCheck)

/** The marks behind a choice. */
export function riskCategoryTagIds(riskCategory: string, items: RiskCategoryItem[]): string[] {
  if (!riskCategory || !items.length) return []
  return riskCategory === allRisks
    ? items.map(({ key }) => key).filter(key => key !== allRisks)
    : [riskCategory]
}

const steps: Partial<Record<string, number>> = { TODO_ADD: 1, TODO_IGNORE_CANCEL: 1, TODO_DONE: -1 }

/** Counts one to-do more or less. */
export function updateRiskCategoryCounts(
  items: RiskCategoryItem[],
  todo: Tagged,
  type = '',
): RiskCategoryItem[] {
  const step = steps[type.toUpperCase()]
  const [ids, names] = [todoTagIds(todo), todoTagNames(todo)]
  if (!step) return items
  return items.map(item => {
    const { key, label, count } = item
    const isMeant = key === riskCheck ? isChecked(todo) : ids.includes(key) || names.includes(label)
    return isMeant && key !== allRisks && count !== undefined
      ? { ...item, count: Math.max(0, count + step) }
      : item
  })
}
