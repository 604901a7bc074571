/*
 * Checks the watermark from its text through the SVG tile to the layer on the page. The first two
 * tests call the pure functions for text and tile; the last draws into a container with prepared
 * service replies and counts the layers found there.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { formatTimestamp } from '#common/dateText'
import { ServiceError, serviceApi } from '#http'
import type { WatermarkConfig } from '#http/common'
import { useUserStore } from '#web/base'
import { drawKnownWatermark, drawWatermark } from './watermark'
import { watermarkText, watermarkTile } from './watermarkTile'

const user = { name: '张三', mobile: '13800001001', qz_name: 'R&D <1>' }
const shown: WatermarkConfig = { status: 1, data: { pcEnable: true, enableKeys: 'username' } }
const ask = vi.spyOn(serviceApi.common, 'getWatermarkConfig')
const layers = () => document.querySelectorAll('.KW-container > .water-mark-bg')

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().update_userinfo({ userInfo: user })
  document.body.innerHTML = '<div class="KW-container"></div>'
})

it('writes what the tenant chose, each followed by a space', () => {
  const today = formatTimestamp(Date.now(), 'yyyy-MM-dd')
  for (const [enableKeys, text] of [
    ['username,date', `张三 ${today} `],
    ['mobileLast4,mobileLast4', '1001 1001 '],
    ['tenant,custom,usercode', 'R&D <1> 内部   '],
  ]) {
    // A repeated key is written twice. In the last row three spaces end the text: one of the
    // custom text's own, one after it, and one after the missing user code.
    expect(watermarkText(user, { enableKeys, customText: '内部 ' })).toBe(text)
  }
})

it('draws a tile that any name leaves whole', () => {
  // The colour tries to close its attribute and open a tag, and the text below holds a control
  // character that XML forbids. Strict parsing must still find one whole `span`.
  const look = { size: 14, angle: 30, color: '"><b>', opaque: 15 }
  const tile = new DOMParser().parseFromString(watermarkTile('R&D <1>\u0007', look), 'image/svg+xml')
  const [span, ...more] = tile.querySelectorAll('span')
  expect([span?.textContent, more.length, tile.querySelector('b')]).toEqual(['R&D <1>', 0, null])
  expect(span?.getAttribute('style')).toContain('opacity: 0.15')
  expect(tile.querySelector('p')?.getAttribute('style')).toContain('rotate(-30deg)')
})

it('shows one layer, that of the newest call or the last start, and none when the service says so or does not answer', async () => {
  let answerFirst = (_reply: WatermarkConfig) => {}
  ask.mockReturnValueOnce(new Promise(done => (answerFirst = done)))
  ask.mockResolvedValueOnce(shown)
  const first = drawWatermark()
  await drawWatermark()
  const [layer] = layers()
  answerFirst(shown)
  await first
  // The very same element is still there: the first call's late answer has drawn nothing.
  expect([...layers()]).toEqual([layer])

  // Removing the layer by hand imitates a new start, where only the stored look is left to draw
  // from.
  layer?.remove()
  drawKnownWatermark()
  expect(layers()).toHaveLength(1)
  // The stored look belongs to the earlier tenant, so it must not appear for this one.
  useUserStore().update_userinfo({ userInfo: { ...user, tenant_id: 'other' } })
  layers()[0]?.remove()
  drawKnownWatermark()
  expect(layers()).toHaveLength(0)

  for (const reply of [
    new ServiceError({ code: 1, message: '服务异常' }),
    { ...shown, status: 0 },
    { status: 1, data: { pcEnable: false } },
  ]) {
    // Each round begins with a visible watermark, so a count of zero proves that it was taken
    // away.
    ask.mockResolvedValueOnce(shown)
    await drawWatermark()
    ask.mockResolvedValueOnce(reply)
    await drawWatermark()
    expect(layers()).toHaveLength(0)
  }
})
