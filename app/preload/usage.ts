import { appName } from '#constant/product'
import type { UserInfo } from '#constant/records'
import type { UsageEvent } from '#preload/bridge'

interface Parts {
  /** Where the events go; without an address there are none. */
  address: string
  getUserInfo(): Promise<UserInfo | null>
  post(address: string, batch: object): Promise<unknown>
  /** Runs the task when the page has nothing better to do. */
  whenIdle(task: () => void): void
}

/** Usage statistics: gathered while the page works, posted as one batch, dropped when that fails. */
export function createUsageReporter({ address, getUserInfo, post, whenIdle }: Parts) {
  const sessionTag = crypto.randomUUID()
  let waiting: object[] = []

  async function flush() {
    const events = waiting
    waiting = []
    await post(address, { batchId: crypto.randomUUID(), events })
  }

  async function add(event: UsageEvent) {
    const user = await getUserInfo()
    if (user?.member_id == null) return
    waiting.push({
      servicecode: 'korvane_pc',
      servicename: `${appName}PC端`,
      en: 'DODirar',
      ...event,
      memberId: user.member_id,
      eventId: crypto.randomUUID(),
      sessionTag,
      time: Date.now(),
    })
    if (waiting.length === 1) whenIdle(() => void flush().catch(() => {}))
  }

  return {
    reportUbaAnalys(event: UsageEvent) {
      if (address) void add(event).catch(() => {})
    },
  }
}
