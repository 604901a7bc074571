import { expect, it } from 'vitest'
import {
  autoScrollSpeed,
  dragRect,
  hitSelectableRows,
  isDragBlockedTarget,
  mergeSelectedIds,
} from './dragGeometry'

it('ticks the rows that the box touches, after those that were ticked before', () => {
  const row = (id: string, top: number, selectable = true) => ({
    id,
    selectable,
    rect: { left: 0, right: 100, top, bottom: top + 10 },
  })
  const rows = [row('a', 0), row('b', 10), row('revoked', 20, false), row('c', 30), row('d', 40)]
  const hits = hitSelectableRows(dragRect({ x: 60, y: 35 }, { x: 50, y: 10 }), rows)
  expect(hits).toEqual(['b', 'c'])
  expect(mergeSelectedIds(['x', 'c', ''], hits, true)).toEqual(['x', 'c', 'b'])
  expect(mergeSelectedIds(['x'], hits, false)).toEqual(['b', 'c'])
})

it('scrolls the faster the further the pointer is outside', () => {
  const list = { top: 100, bottom: 500 }
  expect([64, 100, 118, 136, 464, 500].map(y => autoScrollSpeed(y, list))).toEqual([-36, -18, -9, 0, 0, 18])
})

it('leaves a press on content and controls alone', () => {
  document.body.innerHTML = `<div id="list"><div class="KW_IM-message-item"><span id="beside"></span>
    <div class="content"><b id="text"></b></div></div><a id="link"></a><i id="dragged" draggable="true"></i></div>`
  const list = document.getElementById('list')
  const blocked = ['list', 'beside', 'text', 'link', 'dragged'].map(id =>
    isDragBlockedTarget(document.getElementById(id), list),
  )
  expect(blocked).toEqual([false, false, true, true, true])
  expect(isDragBlockedTarget(document.body, list)).toBe(true)
})
