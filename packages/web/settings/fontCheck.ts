import { logger } from '#common/logger'

/** The width of the sample text where the font is as it should be. */
const normalWidth = 318
const size = 100

function checkWidth() {
  const sample = document.createElement('span')
  sample.textContent = '视频会议KorvanePingFangabc123'
  sample.style.cssText =
    'position: absolute; visibility: hidden; margin: 0; padding: 0; white-space: nowrap; font: 24px -apple-system, BlinkMacSystemFont, "PingFang SC", sans-serif'
  document.body.append(sample)
  const currentWidth = sample.getBoundingClientRect().width
  sample.remove()
  logger.info({ message: '字体渲染宽度检测', extra: { normalWidth, currentWidth } })
}

/** One character in the middle of a square, as RGBA bytes. */
function draw(font: string) {
  const pen = new OffscreenCanvas(size, size).getContext('2d')!
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.font = font
  pen.fillText('智', size / 2, size / 2)
  return pen.getImageData(0, 0, size, size).data
}

/** How many pixels one of two pictures covers and the other does not. */
export function comparePixels(one: ArrayLike<number>, other: ArrayLike<number>) {
  const totalPixels = size * size
  let diffCount = 0
  for (let alpha = 3; alpha < totalPixels * 4; alpha += 4) {
    if (!one[alpha] !== !other[alpha]) diffCount++
  }
  return { diffCount, totalPixels, hasMappingError: diffCount / totalPixels > 0.1 }
}

/** Tells support staff, in the log, how this machine draws the page's font. */
export function checkFont() {
  checkWidth()
  const difference = comparePixels(draw('48px cursive'), draw('48px "PingFang SC"'))
  logger.info({ message: '字符像素差异检测', extra: difference })
}
