/*
 * Measures how long a message takes to appear as a notice while the main window is minimized. A
 * first notice brings up the window for them, where an observer then notes the time of each text.
 * Both ends use Date.now, since performance.now starts from a different origin in each process.
 */
import { startService } from '#service'
import { startMember } from '../e2e/chatPage'
import { until } from '#common/testing/until'
import { report, within } from './report'

// From a message to the notice that calls the user to it.

const service = await startService()
const zhang = await startMember(service.url, 1001)
await zhang.open('李四')
service.control.message({ from: 2001, to: 1001, content: '在吗' })
await zhang.hears('在吗')
await zhang.page.evaluate(() => {
  growl({ title: '第一条', message: '打开窗口' })
  return korvane.invoke('win-minimize')
})
const popUp = await zhang.window('notification.html')
await popUp.evaluate(() => {
  const shown: Record<string, number> = {}
  Object.assign(globalThis, { shown })
  // Only the first sight of a text is kept, so later changes and slow polling do not alter the
  // figure. This needs a different text in each turn.
  new MutationObserver(
    () => (shown[document.querySelector('.message')?.textContent ?? ''] ??= Date.now()),
  ).observe(document.body, { childList: true, subtree: true, characterData: true })
})
const shownAt = (text: string) =>
  popUp.evaluate(name => (globalThis as unknown as { shown: Record<string, number> }).shown[name], text)

const times: number[] = []
for (let turn = 0; turn < 15; turn++) {
  const content = `消息 ${turn}`
  const sent = Date.now()
  service.control.message({ from: 2001, to: 1001, content })
  times.push((await until('the notice', () => shownAt(content))) - sent)
}
report('notice of a message, middle', within(50, times), 300)
report('notice of a message, 9 of 10', within(90, times), 300)
await zhang.stop()
await service.stop()
