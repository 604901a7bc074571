// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import type { OpenedWindow } from '#constant/pageRuntime'
import { createOpenCall } from '#runtime/inPage/openCall'

/**
 * Set anew before each test. They record the pages made into blobs, the addresses loaded, the
 * channels opened and the runs through the click step.
 */
let written: Blob[]
let asked: string[]
let lines: { name: string; post: (what: string) => void; heard: unknown[] }[]
let clicks: number
let open: typeof window.open

/** The page in the window is played: it hears what its opener tells it, and says what happens to it. */
class Line extends EventTarget {
  readonly heard: unknown[] = []
  constructor(name: string) {
    super()
    const post = (data: string) => void this.dispatchEvent(new MessageEvent('message', { data }))
    lines.push({ name, post, heard: this.heard })
  }
  postMessage = (data: unknown) => this.heard.push(data)
  close() {}
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('BroadcastChannel', Line)
  ;[written, asked, lines, clicks] = [[], [], [], 0]
  // push returns the new length, so the first blob is 'blob:1' and stands at written[0].
  vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => `blob:${written.push(blob as Blob)}`)
  const load = (address: string) => void asked.push(address)
  // Opening a window and leading it on later both write to asked, so its length alone does not
  // tell the number of windows.
  const openTab = (address: string) => (load(address), { closed: false, focus() {}, load }) as OpenedWindow
  open = createOpenCall(openTab, () => go => {
    clicks++
    go()
  })
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})
/**
 * The base element holds an address that depends on the surroundings, so it is emptied before
 * comparing.
 */
const textOf = async (at: number) => (await written.at(at)!.text()).replace(/<base[^>]*>/, '<base>')

it('opens what a page writes as a page of its own, once, and prints it when it is there', async () => {
  const report = open('')!
  report.document.write('<!DOCTYPE html><title>报表</title>')
  report.document.writeln('<p id="sum">1</p>')
  // Set through the DOM and not written, so the page has to be taken from the document as it
  // stands in the end; there the text appears as &lt;2&gt;.
  report.document.getElementById('sum')!.textContent = '<2>'
  report.document.close()
  const loaded = vi.fn<() => void>()
  report.onload = loaded
  report.print()
  report.close()
  await vi.runAllTimersAsync()
  expect([asked, clicks]).toEqual([['blob:1'], 1])
  expect(await textOf(0)).toMatch(/^<!DOCTYPE html><base>.*<title>报表<\/title>.*<p id="sum">&lt;2&gt;<\/p>/s)

  // The page has not loaded yet: print and close are held back, and go out in their order once it
  // reports 'load'.
  expect([loaded.mock.calls.length, lines[0]!.heard]).toEqual([0, []])
  lines[0]!.post('load')
  expect([loaded.mock.calls.length, lines[0]!.heard]).toEqual([1, ['print', 'close']])
})

it('shows what comes later in the same window, and leads it on', async () => {
  const report = open('about:blank', '_blank', 'width=300')!
  await vi.runAllTimersAsync()
  // An empty window opens nothing by itself; only content or an address does.
  expect(asked).toEqual([])
  report.document.body.innerHTML = '正在生成'
  await vi.runAllTimersAsync()
  lines[0]!.post('load')
  // The page is already open by now. The change becomes a second blob whose address is told to the
  // first page over its line, so asked does not grow.
  report.document.body.append('…完成')
  await vi.runAllTimersAsync()
  expect(await textOf(-1)).toContain('正在生成…完成')
  // The page that took over has a line of its own. The new location is then loaded through the
  // window, and this line hears nothing of it.
  lines[1]!.post('load')
  report.location.href = '/next'
  const next = new URL('/next', document.baseURI).href
  expect([asked, lines.map(({ heard }) => heard)]).toEqual([
    ['blob:1', next],
    [[{ address: 'blob:2' }], []],
  ])
})

it('opens the address that an empty window is given, and nothing that is closed before', async () => {
  // Given before the timers run, so the window opens at this address straight away. The one below
  // is closed in that same time and never asks for anything.
  open('')!.location = 'https://a.example/' as never
  const unwanted = open('')!
  unwanted.document.write('x')
  unwanted.close()
  expect(open('https://b.example/', '', 'noopener')).toBeNull()
  await vi.runAllTimersAsync()
  expect([asked, unwanted.closed]).toEqual([['https://a.example/', 'https://b.example/'], true])
})

it('gives a page that is pressed twice the one window that opens', async () => {
  // The same address twice in a row yields one window, while another query counts as another
  // address.
  const [first, again] = [open('/list'), open('/list')]
  const other = open('/list?2')
  await vi.advanceTimersByTimeAsync(500)
  // After 500 ms the same address opens anew. The entries run in order, so asked.length already
  // counts that window: '/list' once and '/list?2' twice.
  expect([again === first, other === first, open('/list?2') === other, asked.length]).toEqual([
    true,
    false,
    false,
    3,
  ])
  // Empty windows are not shared, as each may be filled with something else.
  expect(open('')).not.toBe(open(''))
})

it('finds windows by their names, and the frames around', async () => {
  const pay = open('', 'pay')!
  // This text is given up: the address arrives before the timers run, and only that is loaded.
  pay.document.write('正在跳转')
  expect(open('https://bank.example/', 'pay')).toBe(pay)
  await vi.runAllTimersAsync()
  expect(asked).toEqual(['https://bank.example/'])

  const menu = { length: 0, name: 'menu' }
  const main = { length: 0, name: 'main', location: { href: '' } }
  // Reading the name throws, as with a frame of another origin. The search has to go on into the
  // frames below it, where 'main' is.
  const foreign = Object.defineProperty({ length: 1, 0: main }, 'name', {
    get() {
      throw new DOMException('no', 'SecurityError')
    },
  })
  vi.stubGlobal('top', { length: 2, 0: menu, 1: foreign })
  expect(open('/orders', 'main')).toBe(main)
  expect(main.location.href).toMatch(/\/orders$/)
})

it('keeps an address that the page gives back at once until the window has loaded it', () => {
  // Spied on before createOpenCall runs, so that it records what is let through and not what the
  // page asks for.
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const openTab = createOpenCall(
    () => null,
    () => go => go(),
  )
  openTab('blob:report')
  URL.revokeObjectURL('blob:report')
  URL.revokeObjectURL('blob:other')
  expect(revoke.mock.calls).toEqual([['blob:other']])
  // The address that was opened is given back only now, and just once; the other one went through
  // at once.
  vi.runAllTimers()
  expect(revoke.mock.calls).toEqual([['blob:other'], ['blob:report']])
})
