import { UpgradeState, type UpgradeTriggerName, UpgradeType } from '#constant/upgrade'
import type { UpgradeAnswer } from '#common/actions/upgrade'
import { envFlags } from '#common/appConfig'
import { systemClock } from '#common/clock'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { productConstants } from '#common/product'
import { askShell, bridge } from '#common/shell'
import { type ServiceError, isError, serviceApi } from '#http'
import type { ReleaseCheck } from '#http/updater'
import { useUpdaterStore, useUserStore } from '#web/base'
import { CachedUpdate, cachedUpdateDecision } from './decision'
import { incrementUpdate } from './manifest'
import { isNetworkError } from './networkErrors'
import { tellOutcome } from './outcome'
import { downloadNewPackage, resetUpgrade } from './packageUpdate'
import { feedUrl, findMacPackage, isMainProduct } from './packagePlace'

/** So long a release that must be installed leaves the user alone after a failure. */
const forcedPause = 600_000
/** The client asks by itself once a day. A question without an answer comes back sooner. */
const unansweredPause = 600_000

type Found = ReleaseCheck | ServiceError

/** In these the user has asked for the release himself. */
const askedFor: UpgradeTriggerName[] = ['OnSettingChecking', 'OnTopChecking', 'OnInstallRecheck']

const hasUpdate = (found: Found | null): found is ReleaseCheck =>
  !isError(found) && (found as ReleaseCheck | null)?.update === true

/** The platform's updater fetches the release and says how that goes. */
export async function shellUpgrade() {
  const store = useUpdaterStore()
  const address = await feedUrl(store.canary)
  logger.info({ message: '开始全量更新', extra: { feedUrl: address } })
  store.setUpgradeStatusForce(UpgradeState.Downloading)
  store.setUpgradeProgress(0)
  bridge()?.updater.sendRendererMessage({ type: 'changeFeedUrl', feedUrl: address })
}

/** What was downloaded is no longer the newest. */
export function invalidateDownloadedCache() {
  const { downloadedCanary, canary, info } = useUpdaterStore()
  const { version, build } = canary
  logger.info({
    message: '作废已缓存升级包',
    extra: { downloadedCanary, version, build, type: info.type },
  })
  if (info.type === UpgradeType.Incremental) bridge()?.updater.cleanUpdateCache()
  if (info.type === UpgradeType.Full) bridge()?.updater.sendRendererMessage({ type: 'cancelDownload' })
  resetUpgrade()
}

async function chooseType() {
  const store = useUpdaterStore()
  if (!envFlags.macos && !envFlags.windows) return UpgradeType.Package
  if (isMainProduct()) {
    const isBundle = envFlags.macos && !productConstants.appId && (await findMacPackage(store.canary))
    return isBundle ? UpgradeType.Package : UpgradeType.Full
  }
  const proxy = await askShell('get-net-proxy')
  return proxy?.useNetProxy && !envFlags.macos ? UpgradeType.Package : store.info.type
}

async function download() {
  const type = await chooseType()
  useUpdaterStore().setUpgradeInfo({ type })
  if (type === UpgradeType.Package) return downloadNewPackage()
  if (type === UpgradeType.Incremental) {
    bridge()?.updater.sendRendererMessage({ type: 'cancelDownload' })
    return incrementUpdate()
  }
  bridge()?.updater.cleanUpdateCache()
  return shellUpgrade()
}

let forgetForced = () => {}

/** A release that must be installed comes back, whatever has gone wrong with it. */
export function tryForcedAgain(trigger: UpgradeTriggerName = 'OnUserLogin') {
  if (!useUpdaterStore().info.force) return
  forgetForced()
  forgetForced = systemClock.after(forcedPause, () => void checkUpgradeVersion(trigger))
}

/** The user works on, though what he has to install could not be. */
export function putOffForced() {
  useUpdaterStore().setUpgradeInfo({ isPutOff: true })
  tryForcedAgain()
}

/** Takes the service's answer in, and downloads the release when somebody wants it. */
export async function applyUpgradeInfo(found: Found, trigger: UpgradeTriggerName): Promise<UpgradeAnswer> {
  const store = useUpdaterStore()
  if (!hasUpdate(found)) {
    store.setUpgradeCanary({ update: false })
    // the service has taken it back
    if (!isError(found)) store.setUpgradeInfo({ force: false, trouble: '' })
    return { update: false, hasFailed: isError(found) }
  }
  store.setUpgradeCanary(found)
  // by value: the service may say it with a text
  const { updateType } = found
  const force = updateType !== undefined && updateType !== null && Number(updateType) === 0
  store.setUpgradeInfo({ force, isPutOff: false })
  store.setUpgradeTrigger(trigger)
  if (envFlags.ohos) {
    store.setUpgradeInfo({ showRocketCarrier: true })
    return found
  }
  const autoDownload = useUserStore().userSetting.isAutoDownload ?? false
  store.setUpgradeInfo({ autoDownload })

  const { downloadedCanary } = store
  const decision = cachedUpdateDecision({ downloadedCanary, latestCanary: found })
  if (decision === CachedUpdate.KeepReady && UpgradeState.has(store.status, UpgradeState.Downloaded)) {
    const { version, build } = found
    logger.info({ message: '已缓存版本仍是最新，保持可安装', extra: { version, build } })
    return found
  }
  if (decision !== CachedUpdate.KeepReady && downloadedCanary.version) invalidateDownloadedCache()

  const isAskedFor = askedFor.includes(trigger)
  if (!autoDownload && !isAskedFor && !force) return found
  store.setUpgradeInfo({ trouble: '' })
  store.setUpgradeStatusForce(UpgradeState.Downloading)
  void download().catch((error: Error) => {
    if (store.isDownloading) resetUpgrade()
    // nobody waits for what the client began by itself
    if (isAskedFor || force)
      tellOutcome(isNetworkError(error.message) ? lang('网络异常,请稍后重试') : error.message)
    tryForcedAgain(trigger)
  })
  return found
}

/** Questions may overlap: what the newest one has brought holds for the others, too. */
let questions = 0
let newest: { question: number; found: ReleaseCheck } | undefined

async function findRelease(): Promise<Found> {
  const question = ++questions
  const found = await serviceApi.updater.checkUpdate()
  if (newest && newest.question > question) return newest.found
  if (!isError(found)) newest = { question, found }
  return found
}

let forgetQuestion = () => {}

function askLater(trigger: UpgradeTriggerName) {
  const member = () => useUserStore().userInfo.member_id
  const asking = member()
  forgetQuestion()
  forgetQuestion = systemClock.after(unansweredPause, () => {
    if (asking === member()) void checkUpgradeVersion(trigger)
  })
}

/** Asks for the newest release. Answers nothing while one is being downloaded. */
export async function checkUpgradeVersion(trigger: UpgradeTriggerName): Promise<UpgradeAnswer | undefined> {
  const store = useUpdaterStore()
  if (store.isDownloading) return
  const found = await findRelease()
  // another check was quicker
  if (store.isDownloading) return
  if (isError(found) && !askedFor.includes(trigger)) askLater(trigger)
  return applyUpgradeInfo(found, trigger)
}

/** Asks once more before what lies ready is installed: there may be a newer one. */
export async function confirmCachedInstall() {
  const { downloadedCanary } = useUpdaterStore()
  const found = await serviceApi.updater.checkUpdate()
  const updateInfo = isError(found) ? null : found
  const action = cachedUpdateDecision({
    downloadedCanary,
    latestCanary: updateInfo,
    checkFailed: isError(found),
    forInstall: true,
  })
  const { version, build, update } = updateInfo ?? {}
  logger.info({ message: '安装前复核升级版本', extra: { action, downloadedCanary, version, build, update } })
  return { action, updateInfo }
}
