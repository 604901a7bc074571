/*
 * Runs both ends of the picker bridge in one window: the client's half directly, the page's half
 * by evaluating the script that `start` returns. Messages pass through JSON, so a function crosses
 * only as a key that the other side sends back to call it. A fake picker class keeps its settings
 * in `received`, through which the tests act as the page.
 */
import { expect, it, vi } from 'vitest'
import type { Fields } from '#common/json'
import { createPickerBridge } from './pickerBridge'

type Settings = { [name: string]: (...args: unknown[]) => Promise<unknown> } & {
  tabs: { onClick: (...args: unknown[]) => Promise<unknown> }[]
  text: string
}
let received: Settings

/** Page and client in one window: what one sends, the other hears. */
function startPage(settings: Fields) {
  // The page's listener drops messages whose source is not its own window, so the source must be
  // set.
  const toPage = (data: object) =>
    window.dispatchEvent(
      new MessageEvent('message', { data: JSON.parse(JSON.stringify(data)), source: window }),
    )
  const bridge = createPickerBridge({ postMessage: toPage })
  const fromPage = (record: object) => {
    const { type, data } = JSON.parse(JSON.stringify(record)) as { type: string; data: Fields }
    if (type === 'selectMembersInvokeHostCallback') void bridge.invoke(data)
    else bridge.settle(data)
  }
  // Has to stand before the script runs, since its last statement constructs this class.
  Object.assign(globalThis, {
    korvane: { sendToWindow: fromPage },
    KorvaneWebSelectMember: class {
      constructor(given: Settings) {
        received = given
      }
    },
  })
  const script = bridge.start(settings)
  // oxlint-disable-next-line no-implied-eval, typescript/no-implied-eval -- as the web view does
  new Function(script)()
  return bridge
}

it('lets each side call the functions of the other, whatever place they stand at', async () => {
  const onClick = vi.fn(async (name: unknown, answer: unknown) => {
    const told = await (answer as (found: string[]) => Promise<string>)([`${String(name)}!`])
    return { told }
  })
  startPage({
    text: '</script>"\u2028',
    tabs: [{ onClick }],
    onSearch: () => Promise.reject(new Error('busy')),
  })
  expect(received.text).toBe('</script>"\u2028')
  // The click travels as `tabs.0.onClick`; the client then calls the page's function with `李四!`,
  // gets `李四! seen` back, and only then answers the click.
  expect(await received.tabs[0]!.onClick('李四', (found: string[]) => `${found[0]} seen`)).toEqual({
    told: '李四! seen',
  })
  // An Error crosses as a plain object with message and stack, hence the match by field.
  await expect(received.onSearch!()).rejects.toMatchObject({ message: 'busy' })
})

it('answers for functions that are not there, and for a page that has gone', async () => {
  let callPage = (..._args: unknown[]) => Promise.resolve<unknown>(undefined)
  const bridge = startPage({ keep: (page: typeof callPage) => void (callPage = page) })
  await received.keep!(() => 1)
  expect(await callPage()).toBe(1)
  const earlier = received
  // The installed page bridge stays, but both sides have forgotten their functions, so handles
  // from before are answered with an error instead of hanging.
  new Function(bridge.start({}))()
  await expect(earlier.keep!()).rejects.toBe('未找到回调方法: keep')
  await expect(callPage()).rejects.toBe('未找到页面回调方法')

  // This page never replies, so the call stays pending until `end` rejects it.
  const silent = createPickerBridge({ postMessage: () => {} })
  let call: unknown
  silent.start({ take: (page: unknown) => void (call = page) })
  await silent.invoke({ requestId: '1', callbackKey: 'take', args: [{ __selectMembersWebCallbackKey: 'a' }] })
  const waiting = (call as () => Promise<unknown>)()
  silent.end()
  await expect(waiting).rejects.toThrow('webview 已销毁')
})
