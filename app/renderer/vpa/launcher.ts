import type { StartRecord } from '#common/assistantPage'
import { enterEnvironment } from './environment'
import { logger } from './log'
import { addressOf, installedPages } from './packages/basePackage'

/** Opens the newest pages that are here. They look for newer ones themselves. */
async function launch({ detail }: CustomEvent<StartRecord>) {
  enterEnvironment(detail)
  const pages = await installedPages().catch((error: unknown) => {
    logger.warn('智能助手页面读取失败', { error })
    return undefined
  })
  location.replace(pages ? addressOf(pages) : './index.html')
}

document.addEventListener('apiready', event => void launch(event as CustomEvent<StartRecord>), { once: true })
