import type { Dialog, DialogAnswer } from '#runtime/pages/page'
import { isPackageAddress } from '#runtime/requests/packages'
import type { Core } from '#runtime/core'
import type { Login, Window } from '#runtime/types'

/** Milliseconds. A page that speaks again so soon may be one that never ends. */
const pause = 5000

/** Of a message: the buttons below it stay on the screen. */
const longest = 1000

/** Alerts and questions of a page, which would look like the client's own. */
export class PageDialogs {
  readonly #blocked = new Set<string>()
  #lastEnd = -Infinity
  /** By origin: frames of a page may want the same at once. */
  readonly #logIns = new Map<string, Promise<Login | undefined>>()
  /** When the user gave no name. */
  #lastRefusal = -Infinity

  constructor(
    private readonly core: Core,
    private readonly isOwn: boolean,
  ) {}

  async ask(
    { type, message, url, defaultPrompt = '' }: Pick<Dialog, 'type' | 'message' | 'url' | 'defaultPrompt'>,
    parent: Window | undefined,
  ): Promise<DialogAnswer> {
    const { translate, desktop } = this.core
    const { host, protocol } = new URL(url)
    const isForeign = !this.isOwn && !isPackageAddress(url)
    if (this.#blocked.has(host)) return { accept: false }
    const isRepeated = isForeign && performance.now() - this.#lastEnd < pause
    const answers = type === 'alert' ? ['确定'] : ['确定', '取消']
    const labels = isRepeated ? [...answers, '屏蔽此网页的消息'] : answers
    const source = isForeign
      ? `${translate('<%=host%> 显示：').replace('<%=host%>', host || protocol)}\n\n`
      : ''
    const box = {
      message: source + message.slice(0, longest),
      buttons: labels.map(label => translate(label)),
      parent,
    }
    const cancelled = answers.length - 1
    const ask = async () =>
      type === 'prompt'
        ? desktop.dialogs.askText({ ...box, text: defaultPrompt })
        : { pressed: await desktop.dialogs.ask({ ...box, cancelled }), text: undefined }
    const { pressed, text } = await ask().catch(() => ({ pressed: cancelled, text: undefined }))
    this.#lastEnd = performance.now()
    if (pressed === answers.length) this.#blocked.add(host)
    return { accept: pressed === 0, promptText: text }
  }

  /** Where he gives none, the page says what it wants. It may load itself anew for ever. */
  async logIn(origin: string, parent: Window | undefined): Promise<Login | undefined> {
    const open = this.#logIns.get(origin)
    if (open) return open
    if (performance.now() - this.#lastRefusal < pause) return undefined
    const answer = this.#askLogin(origin, parent)
    this.#logIns.set(origin, answer)
    const login = await answer
    this.#logIns.delete(origin)
    if (!login) this.#lastRefusal = performance.now()
    return login
  }

  async #askLogin(origin: string, parent: Window | undefined): Promise<Login | undefined> {
    const { translate, desktop } = this.core
    const { host } = new URL(origin)
    const ask = async (question: string, isSecret: boolean) => {
      const { pressed, text } = await desktop.dialogs.askText({
        message: translate(question).replace('<%=host%>', host),
        text: '',
        isSecret,
        buttons: ['确定', '取消'].map(label => translate(label)),
        parent,
      })
      return pressed === 0 ? text : undefined
    }
    try {
      const username = await ask('登录 <%=host%> 的用户名：', false)
      const password = username && (await ask('登录 <%=host%> 的密码：', true))
      return password === undefined || !username ? undefined : { username, password }
    } catch {
      return undefined
    }
  }

  #isAskedToSend = false
  /** False, too, while the question is still open: he presses a key more than once. */
  async maySendAgain(parent: Window | undefined): Promise<boolean> {
    if (this.#isAskedToSend) return false
    this.#isAskedToSend = true
    const { translate, desktop } = this.core
    const pressed = await desktop.dialogs
      .ask({
        message: translate('重新加载会再次提交表单，之前的操作可能会重复。是否继续？'),
        buttons: ['重新提交', '取消'].map(label => translate(label)),
        cancelled: 1,
        parent,
      })
      .catch(() => 1)
    this.#isAskedToSend = false
    return pressed === 0
  }

  /** The user has the page loaded anew. */
  unblock() {
    this.#blocked.clear()
    this.#lastRefusal = -Infinity
  }
}
