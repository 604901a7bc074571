/*
 * Turns the tags of the service into the entries of a risk menu, and works out from these entries
 * which ones to offer, which tag ids a choice stands for and how the counts move when a to-do
 * comes or goes. The functions hold no state: each takes the entries and hands back a result
 * without altering them.
 */
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { RiskCategoryItem } from './riskItem'
import { type Tagged, isChecked, todoTagIds, todoTagNames } from './tags'

export const allRisks = 'all'
export const riskCheck = '-1'

/** The marks that the company uses, behind one that stands for them all. Empty while there are none to choose. */
export async function getRiskCategoryItems(): Promise<RiskCategoryItem[]> {
  const reply = await serviceApi.todoCenter.getTagInfoList({ withNumber: true })
  // An error, a flag other than 0 and a result that is no array all end as an empty list, which
  // callers cannot tell from a company without marks.
  if (isError(reply) || reply.flag !== 0 || !Array.isArray(reply.result)) return []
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
  return items.length ? [{ key: allRisks, label: lang('全部') }, ...items] : []
}

/** What is offered as urgent: every kind of risk. */
export function selectPriorityRiskItems(items: RiskCategoryItem[]): RiskCategoryItem[] {
  const found = items.filter(({ key }) => key !== riskCheck)
  // The entry for all is not offered alone: keys all and -1 give an empty list, while all, -1 and
  // 7 give all and 7.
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
  // An unlisted or missing type has no step, and the same array goes back untouched.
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
