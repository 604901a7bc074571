/*
 * Checks the arithmetic behind the preview window: its size, the picture it begins with, the
 * operations on offer, and how a picture is fitted, zoomed, moved and tiled. The view runs without
 * a component, on plain numbers for room and picture.
 */
import { describe, expect, it } from 'vitest'
import { readImageSet } from './imageSet'
import { operationsFor } from './operations'
import { usePictureView } from './pictureView'
import { pictureRoom } from './windowSize'

const screen = { width: 1920, height: 1080 }

it.each([
  ['a panorama', 4000, 1000, 800, 450],
  ['a photo', 800, 600, 800, 600],
  ['a long page', 1000, 2000, 550, 700],
  ['an icon', 60, 60, 550, 450],
  ['an unknown size', undefined, undefined, 700, 700],
])('gives %s a window of its proportions, within limits', (_, width, height, roomWidth, roomHeight) => {
  expect(pictureRoom({ width, height }, screen)).toEqual({ width: roomWidth, height: roomHeight })
})

it('begins with the picture that was clicked, though the set lacks it or has it twice', () => {
  const [a, b] = [{ path: 'a' }, { path: 'b' }]
  const set = (imgs: object[], curImg: object) => readImageSet({ imgData: { imgs, curImg } })
  // The last match counts, so index 2 and not 0.
  expect(set([b, a, b, a], b)).toMatchObject({ index: 2, images: { length: 4 } })
  // A set that lacks the clicked picture is replaced by that picture alone.
  expect(set([a], b)).toMatchObject({ index: 0, images: [b] })
  expect(readImageSet({ message: 'without pictures' })).toBeUndefined()
})

it('offers what the place of the picture allows', () => {
  expect(operationsFor(undefined, false, true)[5]).toBe('extract')
  expect(operationsFor('view_edit', false, true)).toEqual(['edit', 'copy', 'download', 'saveAs', 'extract'])
  expect(operationsFor('hideCollection', true, false)).not.toContain('edit')
  expect(operationsFor('edit', false, true)).toEqual([])
})

describe('a picture in its room', () => {
  function viewOf(width: number, height: number) {
    const picture = usePictureView()
    // Vue runs the watcher on the room only after the synchronous test code, so its fit doesn't
    // disturb the steps below.
    picture.view.room = { width: 800, height: 400 }
    picture.show({ width, height })
    return picture
  }

  it('is fitted, never enlarged, and zoomed within bounds', () => {
    expect(viewOf(60, 60).fitted.value).toEqual({ width: 60, height: 60 })
    const picture = viewOf(1600, 1600)
    expect(picture.fitted.value).toEqual({ width: 400, height: 400 })
    for (let notch = 0; notch < 10; notch++) picture.zoomBy(10)
    expect(picture.zoom.value).toBe(200)
    // From 200, 32 steps reach 1000; the remaining ones would pass the limit and are ignored.
    for (let step = 0; step < 99; step++) picture.zoomBy(25)
    expect(picture.zoom.value).toBe(1000)
    // After 39 steps the zoom is 25. Another would give 0, below 20, so it is refused whole and
    // not cut to 20.
    for (let step = 0; step < 99; step++) picture.zoomBy(-25)
    expect(picture.zoom.value).toBe(25)
  })

  it('is dragged as far as it reaches beyond the room, and comes back when it gets smaller', () => {
    const picture = viewOf(800, 400)
    picture.zoomBy(100)
    picture.grab()({ x: 9999, y: -50 })
    // At 200 percent the picture is 1600 by 800 in a room of 800 by 400, so it can move 400
    // sideways and 200 up or down.
    expect(picture.view.shift).toEqual({ x: 400, y: -50 })
    picture.zoomBy(-100)
    // Limiting -50 to a reach of 0 yields -0, which toEqual distinguishes from 0.
    expect(picture.view.shift).toEqual({ x: 0, y: -0 })
  })

  it('keeps its zoom when it is turned, and begins at the top when it is tiled', () => {
    const picture = viewOf(400, 1600)
    picture.zoomBy(50)
    picture.rotate()
    picture.rotate()
    expect([picture.zoom.value, picture.view.rotateDeg]).toEqual([150, 180])
    picture.tile()
    // Fitted, the picture is 100 by 400; filling the width of 800 takes 800 percent. The height
    // becomes 3200, which leaves (3200 - 400) / 2 = 1400 to move.
    expect([picture.style.value.width, picture.zoom.value]).toEqual(['800px', 800])
    expect(picture.view.shift).toEqual({ x: 0, y: 1400 })
    // Neither zooming nor turning has an effect while tiled; the second tile resets everything,
    // the turn included.
    picture.zoomBy(25)
    picture.rotate()
    picture.tile()
    expect([picture.zoom.value, picture.view.rotateDeg, picture.view.shift.y]).toEqual([100, 0, 0])
  })
})
