import { kindName } from '#constant/browserKinds'
import type { BrowserInfo, ProcessUsage } from '#constant/records'
import type { DetailItem, Diagnostor, Korvane, PageLogger } from '#preload/bridge'
import { btog, btok, btom, format, sizeof } from '#preload/sizes'

interface Parts {
  messaging: Korvane['messaging']
  sendTo: Korvane['sendTo']
  browserInfo: () => BrowserInfo
  /** The client runs for somebody who develops it. */
  isDebugged: boolean
  logger: PageLogger
}

function storageSize(name: 'localStorage' | 'sessionStorage'): DetailItem {
  const children = Object.entries({ ...globalThis[name] })
    .map(([key, { length }]: [string, string]) => ({
      name: key,
      size: length,
      content: `${(length / 1024).toFixed(2)} K`,
    }))
    .toSorted((a, b) => b.size - a.size)
  const total = children.reduce((sum, { size }) => sum + size, 0)
  return { name, content: `${(total / 1024 / 1024).toFixed(2)} MB`, children }
}

/** Numbers of timers grow by one: the newest tells how many the page has started. */
function timerCount(): DetailItem {
  const timer = setTimeout(() => {})
  clearTimeout(timer)
  return { name: '定时器数量', content: String(timer) }
}

function showBadge(pid: number) {
  const id = `processId-${pid}`
  if (document.getElementById(id)) return
  const badge = Object.assign(document.createElement('div'), { id, textContent: String(pid) })
  badge.style.cssText = 'position:fixed;top:0;left:2px;z-index:99999;color:red;background:#fff'
  document.body.append(badge)
}

/** What a page tells of itself, and asks others to tell, for whoever chases a leak. */
export function createDiagnostor({ messaging, sendTo, browserInfo, isDebugged, logger }: Parts): Diagnostor {
  const measure = () => messaging.invoke('browser.measurePage')
  const failed = (error: unknown) => logger.warn({ message: '读取进程信息失败', extra: { error } })

  messaging.on('browser.activityDataCollect', (_event, answerTo) => {
    measure().then(usage => sendTo(answerTo, 'browser.activityData', usage), failed)
  })
  messaging.on('browser.garbageCollect', () => {
    messaging.invoke('browser.freeMemory').then(
      () =>
        logger.info({
          message: 'garbageCollect completed',
          extra: { browser: kindName(browserInfo().browserType) },
        }),
      failed,
    )
  })

  return {
    garbageCollect: page => sendTo(page, 'browser.garbageCollect'),
    getProcessUsages(ownId, pages, callback) {
      const report = (usage: ProcessUsage) =>
        callback({ ...usage, cpu: usage.cpuUsage.percentCPUUsage.toFixed(1) })
      measure().then(report, failed)
      messaging.removeAllListeners('browser.activityData')
      messaging.on('browser.activityData', (_event, usage) => report(usage))
      for (const page of pages) if (page) sendTo(page, 'browser.activityDataCollect', ownId)
    },
    getStorageSize: storageSize,
    getTimerCount: timerCount,
    sizeof: ((value: unknown, isFormatted = false) =>
      isFormatted ? format(sizeof(value)) : sizeof(value)) as Diagnostor['sizeof'],
    format,
    btok,
    btom,
    btog,
    showPid() {
      if (isDebugged) measure().then(({ pid }) => showBadge(pid), failed)
    },
  }
}
