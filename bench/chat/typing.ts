import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { until } from '#common/testing/until'
import type { Service } from '#service'
import { chatPage } from '../../e2e/chatPage'
import { everybody, talkIn } from './talk'

/** Between two keys of somebody quick, in ms. */
const PACE = 45
/** The browser tells of no key that was quicker. */
const QUICK = 16

/** The times from a key press until the screen shows its character, as the browser has measured them. */
export async function press(page: Page, text: string) {
  const slowKeys = await page.evaluateHandle(durationThreshold => {
    const times = new Map<number, number>()
    new PerformanceObserver(entries => {
      for (const { interactionId: key, duration } of entries.getEntries() as PerformanceEventTiming[]) {
        if (key) times.set(key, Math.max(duration, times.get(key) ?? 0))
      }
    }).observe({ type: 'event', durationThreshold } as PerformanceObserverInit)
    return times
  }, QUICK)

  const driver = await page.createCDPSession()
  const presses = []
  // nobody waits with the next key until the page has dealt with the last one
  for (const key of text) {
    const code = { key, windowsVirtualKeyCode: key === '.' ? 190 : key.toUpperCase().charCodeAt(0) }
    presses.push(
      driver.send('Input.dispatchKeyEvent', { ...code, type: 'keyDown', text: key }),
      driver.send('Input.dispatchKeyEvent', { ...code, type: 'keyUp' }),
    )
    await sleep(PACE)
  }
  await Promise.all(presses)
  await sleep(500)
  const times = await slowKeys.evaluate(found => [...found.values()])
  return Array.from({ length: Math.max(text.length, times.length) }, (_, key) => times[key] ?? QUICK)
}

/** The same for so many keys in the composer. */
export async function typing(page: Page, keys: number) {
  await page.click('.ql-editor')
  const before = await chatPage(page).draft()
  const text = ''.padEnd(keys - 1, 'the report is on its way ') + '.'
  const times = await press(page, text)
  if ((await chatPage(page).draft()) !== before + text) throw new Error('characters are missing')
  return times
}

/** More than the bar asks for: nobody stores faster than he is sent. */
export const PER_SECOND = 12_000

interface Flood {
  /** The ids of its messages begin so. */
  name: string
  openId: string
  count: number
}

/** Makes nine further groups ready. What it gives writes into them and the open one, and tells when all is stored. */
export async function prepareFlood(service: Service, page: Page, { name, openId, count }: Flood) {
  const { control } = service
  const newGroup = (_: unknown, place: number) =>
    control.createGroup({ name: `热闹${place}`, owner: 1001, members: everybody }).id
  const groups = [openId, ...Array.from({ length: 9 }, newGroup)]
  const say = await talkIn(service)
  const messages = Array.from({ length: count }, (_, place) => ({
    ...say(),
    id: `${name}-${place + 1}`,
    from: everybody[1 + (place % (everybody.length - 1))]!,
    to: groups[place % groups.length]!,
  }))
  // the service takes in half as many as are to go out; meanwhile it must answer the client's heartbeat
  const frames: (() => void)[] = []
  for (let first = 0; first < count; first += 1000, await sleep(1)) {
    frames.push(...control.holdBack(() => messages.slice(first, first + 1000).forEach(control.message)))
  }
  const stored = (first: string, last: string) =>
    page.evaluate(
      async (...range) => {
        const sql = 'SELECT count(*) AS total FROM newMessage WHERE id BETWEEN ? AND ?'
        return ((await korvane.invoke('db.get', sql, ...range)) as { total: number }).total
      },
      first,
      last,
    )

  return async () => {
    const begin = performance.now()
    for (let sent = 0; sent < count; await sleep(1)) {
      const due = Math.min(((performance.now() - begin) * PER_SECOND) / 1000, sent + 100, count)
      while (sent < due) frames[sent++]!()
    }
    const sending = performance.now() - begin
    const lastId = messages.at(-1)!.id
    await until('the last message', () => stored(lastId, lastId))
    const storing = performance.now() - begin
    return { sending, storing, lost: count - (await stored(`${name}-`, `${name}.`)) }
  }
}
