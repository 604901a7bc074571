import { own } from '#common/json'

/** What cards name by a number or a key, in the client's own colours. */

const meaning = {
  normal: 'var(--fs-text-1)',
  quiet: 'var(--fs-text-3)',
  notice: 'var(--fs-link)',
  good: 'var(--fs-success)',
  waiting: 'var(--fs-warn)',
  bad: 'var(--fs-danger)',
}

const { normal, quiet, notice, good, waiting, bad } = meaning

/** Of words in a card, by `textColorIndex`. */
const textColours = [normal, quiet, notice, good, waiting, bad]
export const textColour = (index: unknown): string | undefined => textColours[Number(index ?? NaN)]

/** The colour of a header, of which its ground has a touch, by `backgroundIndex`. */
export const headerColour = (index: unknown): string => (Number(index ?? 0) === 0 ? notice : quiet)

/** By `statusSignetColor`. */
const signets = ['CREATE', 'COMPLETE', 'END', 'WITHDRAW'] as const

const states: Record<string, string> = {
  CREATE: waiting,
  ASSIGNMENT: waiting,
  COMPLETE: good,
  REJECT: bad,
  notify: notice,
}
/** Of a state and the header beside it, by its key. */
export const stateColour = (key: unknown): string => own(states, key) ?? quiet
export const signetColour = (index: unknown): string => stateColour(signets[Number(index)] ?? 'CREATE')

const indicators: Record<string, string> = {
  RED: bad,
  ORANGE: waiting,
  YELLOW: waiting,
  GREEN: good,
  BLUE: notice,
  GRAY: quiet,
}
/** Of a figure, by its key. */
export const indicatorColour = (key: unknown): string => own(indicators, String(key).toUpperCase()) ?? normal

/** Of charts, bars and progress, in their order. These are the senders' own: they know them by their numbers. */
export const CHART_COLORS = [
  '#58ADFC',
  '#A2E55A',
  '#58D5FC',
  '#FCDB58',
  '#FC8958',
  '#B799FD',
  '#5AE77B',
  '#6D8EFC',
  '#D098FD',
  '#5BE7C2',
  '#FCBB6A',
  '#FD79A9',
] as const

/** The colour with a number, a text of one, or the first one; nothing behind the last. */
export const chartColour = (index: unknown): string | undefined =>
  CHART_COLORS[Number.parseInt(String(index), 10) || 0]
