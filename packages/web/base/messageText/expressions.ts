import { olderExpressions, panelExpressions } from './expressionNames'

// As files: inside the script they would delay every start.
const drawings = import.meta.glob<string>('./expressions/*.svg', {
  eager: true,
  import: 'default',
  query: '?no-inline',
})

const withDrawings = (names: Record<string, string>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(names).map(([code, name]) => [code, drawings[`./expressions/expression_${name}.svg`]!]),
  )

/** Code → picture, in the order of the composer's panel. */
export const PANEL_EXPRESSIONS = withDrawings(panelExpressions)

/** Every code that texts are searched for. */
export const EXPRESSION_IMAGES = { ...withDrawings(olderExpressions), ...PANEL_EXPRESSIONS }
