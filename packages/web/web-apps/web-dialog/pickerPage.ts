/** What the member picker's page has among its globals. */
interface PickerPage {
  korvane: { sendToWindow(record: object): void }
  __korvaneSelectMembersBridge?: {
    resetWebCallbacks(): void
    invoke(callbackKey: string, args: unknown[]): Promise<unknown>
    handleResponse(response: Response): void
    handleWebCallbackInvoke(call: Call): Promise<void>
  }
}
interface Response {
  requestId: string
  isError?: boolean
  result?: unknown
  error?: unknown
}
interface Call {
  requestId: string
  callbackKey: string
  args?: unknown[]
}

/**
 * Runs in the picker's page, as its own text: nothing outside of the function is there. Lets the page call functions
 * of the client, and the client those that the page passes to them.
 */
export function installPickerBridge() {
  const page = globalThis as unknown as PickerPage
  if (page.__korvaneSelectMembersBridge) return
  const pending = new Map<string, { done: (result: unknown) => void; fail: (error: unknown) => void }>()
  const own = new Map<string, (...args: unknown[]) => unknown>()
  const newId = () => `${Math.random().toString(36).slice(2)}_${Date.now().toString(36)}`
  const tell = (type: string, data: object) => page.korvane.sendToWindow({ type, data })
  const plainError = (error: unknown) =>
    error instanceof Error ? { message: error.message, stack: error.stack } : error

  /** Functions stay here; what crosses is their name. */
  function toSend(value: unknown): unknown {
    if (typeof value === 'function') {
      const id = newId()
      own.set(id, value as () => unknown)
      return { __selectMembersWebCallbackKey: id }
    }
    if (Array.isArray(value)) return value.map(toSend)
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, toSend(part)]))
  }

  const bridge: NonNullable<PickerPage['__korvaneSelectMembersBridge']> = {
    resetWebCallbacks: () => own.clear(),
    invoke: (callbackKey, args) =>
      new Promise((done, fail) => {
        const requestId = newId()
        pending.set(requestId, { done, fail })
        tell('selectMembersInvokeHostCallback', { requestId, callbackKey, args: toSend(args) })
      }),
    handleResponse({ requestId, isError, result, error }) {
      const call = pending.get(requestId)
      pending.delete(requestId)
      if (isError) call?.fail(error)
      else call?.done(result)
    },
    async handleWebCallbackInvoke({ requestId, callbackKey, args = [] }) {
      const answer = (data: object) => tell('selectMembersWebCallbackResponse', { requestId, ...data })
      try {
        const callback = own.get(callbackKey)
        if (!callback) return answer({ isError: true, error: '未找到页面回调方法' })
        answer({ isError: false, result: await callback(...args) })
      } catch (error) {
        answer({ isError: true, error: plainError(error) })
      }
    },
  }
  page.__korvaneSelectMembersBridge = bridge
  addEventListener('message', ({ data, source }) => {
    // Frames inside the page do not speak for the client.
    if (source !== globalThis.window || typeof data !== 'object' || !data) return
    if (data.type === 'selectMembersHostCallbackResponse') bridge.handleResponse(data.data)
    if (data.type === 'selectMembersInvokeWebCallback') void bridge.handleWebCallbackInvoke(data.data)
  })
}
