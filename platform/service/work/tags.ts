import type { Translate } from '../pages/language'

/** The risk check, and what the company marks its to-dos with. */
export const tags = [
  { id: '-1', tagName: '风险检查' },
  { id: '1', tagName: '高风险', tagColor: '#d9363e' },
  { id: '2', tagName: '加急', tagColor: '#d46b08' },
]

/** The marks that a to-do shows. */
export const tagsOf = (ids: string[] = [], t: Translate) =>
  tags
    .filter(({ id, tagColor }) => tagColor && ids.includes(id))
    .map(({ id, tagName, tagColor }) => ({ tagId: id, tagName: t(tagName), tagColor }))
