import type { GuestEvents, GuestOptions, GuestView } from '#constant/pageRuntime'
import { guestAddress } from '#runtime/messages/messageForm'
import { withShell } from '#runtime/inPage/policy'
import type { Port } from '#runtime/inPage/port'

/** The browser's element for a web page with a session of its own. */
interface ControlledFrame extends HTMLElement {
  src: string
  partition: string
  reload(): void
  back(): Promise<boolean>
  forward(): Promise<boolean>
  stop(): void
  print(): void
  setZoom(factor: number): Promise<void>
  setAudioMuted(on: boolean): void
  clearData(since: object, types: Record<string, boolean>): Promise<void>
  request: { createWebRequestInterceptor(options: object): EventTarget }
}

interface NewWindowEvent extends Event {
  targetUrl: string
  name: string
  windowOpenDisposition: string
  window: { attach(element: HTMLElement): void; discard(): void }
}
interface PermissionEvent extends Event {
  permission: string
  url: string
  request: { allow(): void; deny(): void }
}
interface AnswerEvent extends Event {
  response: { headers: Headers }
  setResponseHeaders(headers: Headers): void
}
interface DialogEvent extends Event {
  dialog: object
}
interface AbortEvent extends Event {
  code: number
  reason: string
  url: string
  isTopLevel: boolean
}

/** Here alone the browser lets a page's policy be changed before it reads it, and the page comes as it is written. */
function openPolicies(element: ControlledFrame) {
  const answers = element.request.createWebRequestInterceptor({
    urlPatterns: ['*://*/*'],
    resourceTypes: ['main-frame'],
    blocking: true,
    includeHeaders: 'all',
  })
  answers.addEventListener('headersreceived', event => {
    const answer = event as AnswerEvent
    const name = 'content-security-policy'
    const policy = answer.response.headers.get(name)
    if (!policy) return
    const headers = new Headers(answer.response.headers)
    headers.set(name, withShell(policy))
    answer.setResponseHeaders(headers)
  })
}

/** The browser asks for a window's page, which says all that a form sends there, once an element has the window. */
function hold(window: NewWindowEvent['window'], partition: string) {
  const element = document.createElement('controlledframe') as ControlledFrame
  element.partition = partition
  element.hidden = true
  document.body.append(element)
  window.attach(element)
  return () => element.remove()
}

/** The web views of this page, by the token that the shell knows them by. */
export class ViewElements {
  readonly #elements = new Map<string, ControlledFrame>()

  constructor(private readonly port: Port) {
    const of = (token: string) => this.#elements.get(token)
    port.offer({
      'element:reload': (token: string) => of(token)?.reload(),
      'element:back': (token: string) => of(token)?.back(),
      'element:forward': (token: string) => of(token)?.forward(),
      'element:stop': (token: string) => of(token)?.stop(),
      'element:print': (token: string) => of(token)?.print(),
      'element:focus': (token: string) => of(token)?.focus(),
      'element:zoom': (token: string, factor: number) => of(token)?.setZoom(factor),
      'element:mute': (token: string, on: boolean) => of(token)?.setAudioMuted(on),
      'element:clearData': (token: string, types: Record<string, boolean>) => of(token)?.clearData({}, types),
    })
  }

  /** It begins to live once it stands in the document. */
  make(token: string, partition: string) {
    const element = document.createElement('controlledframe') as ControlledFrame
    element.partition = partition
    element.src = guestAddress(token)
    this.#elements.set(token, element)
    this.#answerRequests(token, element)
    openPolicies(element)
    return element
  }

  #answerRequests(token: string, element: ControlledFrame) {
    const { port } = this
    const on = <Kind extends Event>(name: string, listener: (event: Kind) => void) =>
      element.addEventListener(name, event => {
        event.preventDefault()
        listener(event as Kind)
      })
    on<NewWindowEvent>('newwindow', ({ targetUrl, name, windowOpenDisposition, window: opened }) => {
      const letGo = /^https?:/.test(targetUrl) ? hold(opened, element.partition) : () => opened.discard()
      void port.invoke('runtime:newWindow', token, targetUrl, name, windowOpenDisposition).finally(letGo)
    })
    on<PermissionEvent>('permissionrequest', ({ permission, url, request }) =>
      port.invoke('runtime:permission', token, permission, url).then(
        mayHave => (mayHave ? request.allow() : request.deny()),
        () => request.deny(),
      ),
    )
    // The shell answers the dialog. It counts as dismissed when nobody here holds it any more.
    let held: object
    on<DialogEvent>('dialog', ({ dialog }) => void (held = dialog))
    on<AbortEvent>('loadabort', ({ code, reason, url, isTopLevel }) => {
      void held
      port.send('runtime:aborted', token, { code, description: reason, url, mainFrame: isTopLevel })
    })
  }

  /** For page code. */
  open({ partition, userAgent }: GuestOptions): GuestView {
    const { port } = this
    const token = crypto.randomUUID()
    const element = this.make(token, partition)
    const id = port.invoke('runtime:createGuest', token, { partition, userAgent }) as Promise<number>
    const state = { url: '', canGoBack: false, canGoForward: false }
    const listeners = new Map<string, Set<(...args: never[]) => void>>()
    port.on(`runtime:guest ${token}`, (name, now, ...args) => {
      Object.assign(state, now)
      for (const listener of listeners.get(name as string) ?? []) listener(...(args as never[]))
    })
    const call = (method: string, ...args: unknown[]) =>
      id.then(known => port.invoke('runtime:callGuest', known, method, ...args))
    const tell = (method: string, ...args: unknown[]) => void call(method, ...args).catch(() => {})
    return {
      element,
      id,
      get url() {
        return state.url
      },
      get canGoBack() {
        return state.canGoBack
      },
      get canGoForward() {
        return state.canGoForward
      },
      on<Name extends keyof GuestEvents>(event: Name, listener: (...args: GuestEvents[Name]) => void) {
        const known = listeners.get(event) ?? new Set()
        listeners.set(event, known.add(listener as (...args: never[]) => void))
        return () => void known.delete(listener as (...args: never[]) => void)
      },
      load: (url, options) => tell('load', url, options),
      reload: options => tell('reload', options),
      stop: () => tell('stop'),
      wake: () => tell('wake'),
      back: () => tell('back'),
      forward: () => tell('forward'),
      focus: () => element.focus(),
      evaluate: code => call('evaluate', code),
      evaluateInFrames: code => call('evaluateInFrames', code) as Promise<unknown[]>,
      insertStyle: css => call('insertStyle', css) as Promise<void>,
      send: (channel, ...args) => tell('send', channel, ...args),
    }
  }
}
