import type { Dialog } from '#runtime/page'
import { isPackageAddress } from '#runtime/packages'
import type { Core } from '#runtime/core'
import type { Window } from '#runtime/types'

/** Milliseconds. A page that speaks again so soon may be one that never ends. */
const pause = 5000

/** Alerts and questions of a page, which would look like the client's own. */
export class PageDialogs {
  readonly #blocked = new Set<string>()
  #lastEnd = -Infinity

  constructor(
    private readonly core: Core,
    private readonly isOwn: boolean,
  ) {}

  /** Whether the user agrees. */
  async ask({ type, message, url }: Pick<Dialog, 'type' | 'message' | 'url'>, parent: Window | undefined) {
    const { translate, desktop } = this.core
    const { host, protocol } = new URL(url)
    const isForeign = !this.isOwn && !isPackageAddress(url)
    if (this.#blocked.has(host)) return false
    const isRepeated = isForeign && performance.now() - this.#lastEnd < pause
    const answers = type === 'alert' ? ['确定'] : ['确定', '取消']
    const labels = isRepeated ? [...answers, '屏蔽此网页的消息'] : answers
    const source = isForeign
      ? `${translate('<%=host%> 显示：').replace('<%=host%>', host || protocol)}\n\n`
      : ''
    const cancelled = answers.length - 1
    const pressed = await desktop.dialogs
      .ask({ message: source + message, buttons: labels.map(label => translate(label)), cancelled, parent })
      .catch(() => cancelled)
    this.#lastEnd = performance.now()
    if (pressed === answers.length) this.#blocked.add(host)
    return pressed === 0
  }

  /** The user has the page loaded anew. */
  unblock() {
    this.#blocked.clear()
  }
}
