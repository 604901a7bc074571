// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { WindowChange } from '#runtime/messages/messageForm'
import { OtherWindows } from '#runtime/inPage/otherWindows'

const page = globalThis as unknown as Record<string, unknown>
const calls = { close() {}, focus() {}, postMessage() {} }

/** Both pages are this one here: each hands over as JSON what it wants of the other. */
function twoPages({ isForeign = false } = {}) {
  const copy = <Value>(value: Value) => JSON.parse(JSON.stringify(value)) as Value
  const lead = vi.fn<(page: number, address: string) => void>()
  const connect = (own: number, other: () => OtherWindows) =>
    new OtherWindows(
      {
        use: (_, use) => (isForeign ? { error: 'foreign' } : copy(other().answer(own, copy(use)))),
        lead,
      },
      () => calls,
    )
  const opener: OtherWindows = connect(1, () => opened)
  const opened = connect(2, () => opener)
  const window = opened.windowAt(1) as unknown as Record<string, never>
  return { window, opened, lead, tell: (change: WindowChange) => opened.changed(1, change) }
}

it('works on the window of another page as on its own', () => {
  document.body.innerHTML = '<input id="field"><p>1</p><p>2</p>'
  const heard: unknown[] = []
  page.onLogin = (user: object, done: (text: string) => string) => heard.push(user, done('回'))
  page.rows = [{ name: '键盘' }, { name: '鼠标' }]
  const { window } = twoPages()
  const {
    document: there,
    rows,
    onLogin,
  } = window as unknown as {
    document: Document
    rows: { name: string }[]
    onLogin: (user: object, done: (text: string) => string) => number
  }
  const field = there.getElementById('field') as HTMLInputElement
  field.value = '42'
  expect(document.querySelector('input')!.value).toBe('42')
  expect(there.getElementById('field')).toBe(field)
  expect([...there.querySelectorAll('p')].map(({ textContent }) => textContent)).toEqual(['1', '2'])

  expect(onLogin({ id: 7, roles: ['a'], none: undefined }, text => `${text}答`)).toBe(2)
  expect(heard).toEqual([{ id: 7, roles: ['a'] }, '回答'])

  rows.push({ name: '屏幕' })
  expect([rows.length, JSON.stringify(rows[2]), Object.keys(rows[0]!), Array.isArray(rows)]).toEqual([
    3,
    '{"name":"屏幕"}',
    ['name'],
    true,
  ])
  Object.assign(window, { chosen: '7' })
  expect([page.chosen, 'chosen' in window, 'missing' in window, typeof window.missing]).toEqual([
    '7',
    true,
    false,
    'undefined',
  ])
  expect(() => there.querySelector('<')).toThrow()
})

it('calls what the browser gives each window, also of one that it has opened itself', () => {
  const print = vi.fn<(this: unknown) => void>(function (this: unknown) {
    if (this !== undefined && this !== globalThis) throw new TypeError('Illegal invocation')
  })
  vi.stubGlobal('print', print)
  const { opened } = twoPages()
  const report = { print: opened.get(1, 'print') as () => void }
  opened.know(() => 1, report)
  report.print()
  expect(print).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

it('tells where the window is, and leads it on; of another origin that is all', () => {
  const near = twoPages()
  vi.stubGlobal('location', new URL('https://oa.example/list?page=2'))
  const { location } = near.window as unknown as Window
  expect([location.search, `${location}`]).toEqual(['?page=2', 'https://oa.example/list?page=2'])
  location.search = '?page=3'
  near.window.location = 'https://oa.example/' as never
  expect(near.lead.mock.calls.map(([, address]) => address)).toEqual([
    'https://oa.example/list?page=3',
    'https://oa.example/',
  ])

  vi.unstubAllGlobals()
  const isClosed = [near.window.closed]
  near.tell('closed')
  expect([...isClosed, near.window.closed]).toEqual([false, true])

  const far = twoPages({ isForeign: true })
  const there = far.window as unknown as Window
  for (const look of [() => there.location.href, () => there.document, () => there.name]) {
    expect(look).toThrow(expect.objectContaining({ name: 'SecurityError' }))
  }
  there.location.href = 'https://oa.example/back'
  expect(far.lead).toHaveBeenCalledWith(1, 'https://oa.example/back')
})
