import type { Channel, Commands, Connection, ProtocolEvents } from '#runtime/browser/connection'

export type TargetInfo = ProtocolEvents['Target.attachedToTarget'][0]['targetInfo']

/** A page, web view or helper of the browser. It stands still before its first code until `run` is called. */
export interface Target {
  readonly info: TargetInfo
  readonly channel: Channel
  /** Ends when the browser has closed it. */
  readonly gone: Promise<void>
  /**
   * Sends the commands and lets the target run. None is awaited before the next: a waiting target may answer
   * only once it runs, so the order of sending has to make it right.
   */
  run(prepare: (send: Channel['tellBrowser']) => void): void
}

const excluded: NonNullable<Commands['Target.setAutoAttach']['paramsType'][0]['filter']> = [
  { type: 'browser', exclude: true },
  { type: 'tab', exclude: true },
  { type: 'browser_ui', exclude: true },
  { type: 'worker', exclude: true },
  {},
]

/** Everything that the browser opens comes through `take`, from now on. */
export function watchTargets(connection: Connection, take: (target: Target) => void) {
  const { browser } = connection
  const ends = new Map<string, () => void>()
  browser.on('Target.attachedToTarget', ({ targetInfo, sessionId }) => {
    const channel = connection.channel(sessionId)
    take({
      info: targetInfo,
      channel,
      gone: new Promise(done => ends.set(sessionId, done)),
      run(prepare) {
        prepare((method, params) => channel.tellBrowser(method, params))
        channel.tellBrowser('Runtime.runIfWaitingForDebugger')
      },
    })
  })
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    ends.get(sessionId)?.()
    ends.delete(sessionId)
    connection.forget(sessionId)
  })
  // Tells of addresses too, by which web views are known.
  browser.tellBrowser('Target.setDiscoverTargets', { discover: true, filter: excluded })
  browser.tellBrowser('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: excluded,
  })
}
