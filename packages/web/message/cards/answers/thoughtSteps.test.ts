import { expect, test } from 'vitest'
import { withPieces } from './thoughtSteps'

test('pieces of a step become one, and steps stay in the order in which they came', () => {
  const pieces = [
    { index: 2, type: 'start', stepName: '二' },
    { index: 1, type: 'start', stepName: '一' },
    { index: 1, type: 'thinking', stepName: '一', result: '甲' },
    { index: 1, type: 'thinking', stepName: '壹', result: '乙', endState: 'success' },
    { index: 1, type: 'thinking', stepName: '壹', result: { no: 'text' } },
  ]
  const steps = pieces.reduce<ReturnType<typeof withPieces>>((known, piece) => withPieces(known, [piece]), [])
  expect(steps).toEqual([
    { index: 2, name: '二', isThinking: false, result: '', state: 'loading' },
    { index: 1, name: '壹', isThinking: true, result: '甲乙', state: 'success' },
  ])
})
