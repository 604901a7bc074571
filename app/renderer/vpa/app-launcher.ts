import type { StartRecord } from '#common/assistantPage'
import { enterEnvironment } from './environment'
import { logger } from './log'
import { launchApp } from './packages/appLauncher'

/** Opens the service's app for the user's own assistant. Without it the assistant's home screen stands in. */
async function enter({ detail }: CustomEvent<StartRecord | null>) {
  if (!detail) return
  enterEnvironment(detail)
  const address = await launchApp(detail.rid).catch((error: unknown) => {
    logger.warn('智能助手应用启动失败', { error })
    return './index.html'
  })
  location.replace(address)
}

document.addEventListener('apiready', event => void enter(event as CustomEvent<StartRecord | null>), {
  once: true,
})
