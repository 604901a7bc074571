/*
 * Plays presses and moves on the window and checks whether the last two presses count as drawing.
 */
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { watchStrokes } from './strokes'

/** How far the pointer goes from each press to its release. */
it.each([
  ['a double click', [0, 2], false],
  ['a double click right after the selection was drawn', [300, 0, 0], false],
  ['two strokes from one place', [80, 80], true],
  ['a dot after a stroke', [80, 0], true],
])('tells strokes apart from clicks: %s', (_, ways, expected) => {
  const scope = effectScope()
  const { justDrew } = scope.run(watchStrokes)!
  const play = (type: string, clientX: number) =>
    dispatchEvent(new PointerEvent(type, { clientX, clientY: 50, buttons: 1 }))
  // Just two presses are remembered: 300, 0, 0 ends with two clicks, while 80, 0 still holds a
  // stroke.
  for (const way of ways) {
    play('pointerdown', 100)
    play('pointermove', 100 + way)
  }
  expect(justDrew()).toBe(expected)
  scope.stop()
})
