import { tellHost } from '../facade/host'
import { jxEnv } from '../environment'
import { logger } from '../log'
import { useMsgList } from '../store/messages'
import { usePageState } from '../store/page'
import { addressOf, newerPages } from './basePackage'

/** In ms: so long the panel waits for newer pages. Later ones show the next time. */
const patience = 3000

/** A page that is in use stays: with it would go what was asked and typed. */
function isInUse() {
  const field = document.getElementById('ipt')
  const isTyping = field && 'value' in field && field.value !== ''
  return isTyping || useMsgList().list.some(({ data }) => String(data.modelID).endsWith('ISay'))
}

async function fetchNewer() {
  const install = await newerPages()
  return install && addressOf(await install())
}

/**
 * Replaces the page by a newer one, or tells the panel that this one is ready. The plain assistant has no scene: whoever
 * launches it keeps it new.
 */
export async function updateVPA(): Promise<void> {
  if (!jxEnv.scene) return
  const newer = fetchNewer().catch((error: unknown) => {
    logger.warn('智能助手页面更新失败', { error })
    return undefined
  })
  const address = await Promise.race([newer, new Promise<undefined>(done => setTimeout(done, patience))])
  if (address && !isInUse()) return location.replace(address)
  tellHost('loaded')
  void newer.then(later => later && usePageState().setNeedReboot(later))
}
