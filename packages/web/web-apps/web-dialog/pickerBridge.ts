import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import type { HostedPage } from '#common/hostedPages'
import { installPickerBridge } from './pickerPage'

type Callback = (...args: unknown[]) => unknown

const plainError = (error: unknown) =>
  error instanceof Error ? { message: error.message, stack: error.stack } : error

const newId = () => `${Math.random().toString(36).slice(2)}_${Date.now().toString(36)}`

const isPlain = (value: object) => {
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/**
 * Between the client and the member picker's page. The picker's settings hold functions of the client; the page calls
 * them by their place there, and hands over functions of its own.
 */
export function createPickerBridge(page: Pick<HostedPage, 'postMessage'>) {
  const hostFunctions = new Map<string, Callback>()
  const waiting = new Map<string, { done: (result: unknown) => void; fail: (error: unknown) => void }>()

  /** The value as source text. Of a function the page gets a stand-in. */
  function sourceOf(value: unknown, place: readonly string[]): string {
    if (value === undefined || value === null) return String(value)
    if (typeof value === 'function') {
      const key = place.join('.')
      hostFunctions.set(key, value as Callback)
      return `(...args) => __korvaneSelectMembersBridge.invoke(${JSON.stringify(key)}, args)`
    }
    if (Array.isArray(value)) {
      return `[${value.map((item, index) => sourceOf(item, [...place, String(index)])).join()}]`
    }
    if (typeof value === 'object' && isPlain(value)) {
      // In brackets, a key is never more than a key.
      const fields = Object.entries(value).map(
        ([key, part]) => `[${JSON.stringify(key)}]:${sourceOf(part, [...place, key])}`,
      )
      return `{${fields.join()}}`
    }
    return JSON.stringify(value) ?? 'undefined'
  }

  const callPage = (callbackKey: string, args: unknown[]) =>
    new Promise((done, fail) => {
      const requestId = newId()
      waiting.set(requestId, { done, fail })
      page.postMessage({ type: 'selectMembersInvokeWebCallback', data: { requestId, callbackKey, args } })
    })

  /** With functions in place of those that the page passed. */
  function received(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(received)
    if (!isRecord(value)) return value
    const { __selectMembersWebCallbackKey: key } = value
    if (typeof key === 'string') return (...args: unknown[]) => callPage(key, args)
    return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, received(part)]))
  }

  /** Earlier calls and functions. */
  function forget() {
    hostFunctions.clear()
    waiting.clear()
  }

  return {
    forget,

    /** What the page runs to begin. */
    start(parameters: Fields) {
      forget()
      return `(${installPickerBridge})()
__korvaneSelectMembersBridge.resetWebCallbacks()
globalThis.selectInstance = new KorvaneWebSelectMember(${sourceOf(parameters, [])})`
    },

    /** Calls a function of the client for the page. */
    async invoke(data: Fields) {
      const { requestId, callbackKey, args } = data
      const answer = (outcome: object) =>
        page.postMessage({ type: 'selectMembersHostCallbackResponse', data: { requestId, ...outcome } })
      const key = textOf(callbackKey)
      const callback = hostFunctions.get(key)
      if (!callback) return answer({ isError: true, error: `未找到回调方法: ${key}` })
      try {
        const list = received(args)
        answer({ isError: false, result: await callback(...(Array.isArray(list) ? list : [])) })
      } catch (error) {
        answer({ isError: true, error: plainError(error) })
      }
    },

    /** The page has answered a call of its function. */
    settle(data: unknown) {
      const { requestId, isError, result, error } = fieldsOf(data)
      const call = waiting.get(textOf(requestId))
      waiting.delete(textOf(requestId))
      if (isError) call?.fail(error)
      else call?.done(result)
    },

    /** Nobody answers any more. */
    end() {
      for (const { fail } of waiting.values()) fail(new Error('webview 已销毁'))
      waiting.clear()
    },
  }
}
