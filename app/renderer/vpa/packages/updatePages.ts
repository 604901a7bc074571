import { repeat, systemClock } from '#common/clock'
import { tellHost } from '../facade/host'
import { jxEnv } from '../environment'
import { logger } from '../log'
import { mobileClient } from '../mobile/client'
import { useMsgList } from '../store/messages'
import { usePageState } from '../store/page'
import { newestApp } from './appLauncher'
import { addressOf, installedPages, newerPages } from './basePackage'
import { getLocalServer } from './localServer'
import { soon } from './soon'

/** In ms: so often a page that stays open looks for a newer one. */
const period = 3_600_000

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

/** The plain assistant is an app of the service; a developer has his own pages instead. */
async function newestHome() {
  if (!getLocalServer()) return newestApp(jxEnv.rid)
  await fetchNewer()
  const pages = await installedPages()
  return pages && addressOf(pages)
}

/** Nobody waits for it: its greeting offers what is newer. */
async function updateHome() {
  const address = await newestHome()
  const isShown = !address || new URL(address).pathname === location.pathname
  if (!isShown) usePageState().setNeedReboot(address)
}

const warn = (error: unknown) => logger.warn('智能助手页面更新失败', { error })

/** Replaces the page by a newer one, or tells the panel that this one is ready. */
export async function updateVPA(): Promise<void> {
  if (!jxEnv.scene && !mobileClient()) return updateHome().catch(warn)
  const newer = fetchNewer().catch(warn)
  // later ones show the next time
  const address = await soon(newer)
  if (address && !isInUse() && !mobileClient()) return location.replace(address)
  tellHost('loaded')
  void newer.then(later => later && usePageState().setNeedReboot(later))
}

/** The plain assistant may stay open for days. */
export function keepUpdated(): void {
  void updateVPA()
  if (!jxEnv.scene) repeat(systemClock, period, () => void updateVPA())
}
