/*
 * Turns what the shell's updaters report into store state, taskbar progress and words for the
 * user. onUpdateMessage picks the handler by the message's type; the ele handlers follow the
 * whole-package updater, the inc handlers the incremental one, which gives way to a full upgrade
 * through shellUpgrade. Both progress handlers first compare the upgrade type in the store, so
 * reports of the updater that is not in charge change nothing.
 */
import type { UpdateMessage } from '#constant/channels/update'
import { UpgradeState, UpgradeStateNames, UpgradeType, type UpgradeTypeText } from '#constant/upgrade'
import type { Release } from '#constant/releaseVersion'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { Toast, loadingControl, useUpdaterStore } from '#web/base'
import { isSameCanary } from '#web/base/store/updater'
import { isNetworkError } from './networkErrors'
import { refusalIn, tellOutcome } from './outcome'
import { resetUpgrade } from './packageUpdate'
import { shellUpgrade, tryForcedAgain } from './upgrade'

/** -1 takes it away. */
const showOnTaskbar = (progress: number) => void askShell('win-setProgressBar', { progress }).catch(() => {})

/** Nothing is on its way any more: neither a download nor the end of the client. */
function giveUp() {
  // This resets the store only; the taskbar and the waiting overlay have to be ended separately.
  resetUpgrade()
  showOnTaskbar(-1)
  loadingControl.close()
}

/**
 * The percentage may come as text: '41.6' gives 41.6. One that is missing or no number counts as
 * 0.
 */
const percentOf = (des: unknown) => Number((des as { percent?: number | string } | undefined)?.percent) || 0

/** What the shell's two updaters tell, by its name. */
const handlers: Record<string, (message: UpdateMessage) => unknown> = {
  'update.eleChecking': () => logger.info({ message: '检查全量更新' }),
  'update.eleNotAvailable'() {
    logger.info({ message: '已是最新版本，无可用全量更新' })
    giveUp()
    Toast(lang('您的应用已经是最新版本！'))
  },
  'update.eleAvailable'() {
    logger.info({ message: '发现可用全量更新' })
    useUpdaterStore().setUpgradeStatus(UpgradeState.Downloading)
  },
  'update.eleProgress'({ des }) {
    const updater = useUpdaterStore()
    if (updater.info.type !== UpgradeType.Full) return
    const percent = percentOf(des)
    updater.setUpgradeProgress(percent)
    // The store counts up to 100, the taskbar up to 1: 41.6 becomes 0.416.
    showOnTaskbar(percent / 100)
    logger.debug({ message: '全量更新进度', extra: { percent } })
  },
  'update.eleDownloaded'() {
    logger.info({ message: '全量更新已下载完成' })
    showOnTaskbar(-1)
    const updater = useUpdaterStore()
    updater.setUpgradeStatus(UpgradeState.Downloaded)
    // The last progress report may have stopped short of the end.
    updater.setUpgradeProgress(100)
  },
  'update.eleCancelled'({ info }) {
    // the one before it gives way to a newer release
    if (!info || isSameCanary(info as Release, useUpdaterStore().canary)) giveUp()
  },
  'update.eleError'({ des }) {
    // A network failure is told only when the release is forced. Any other is told in every case,
    // by the refusal's own text where it is a known one.
    logger.error({ message: '全量更新出错', extra: { error: des } })
    giveUp()
    tryForcedAgain()
    if (!isNetworkError(des)) tellOutcome(lang(refusalIn(des) ?? '更新失败，请稍后重试'))
    else if (useUpdaterStore().info.force) tellOutcome(lang('网络异常,请稍后重试'))
  },
  'update.incProcess'({ des }) {
    const updater = useUpdaterStore()
    if (updater.info.type !== UpgradeType.Incremental) return
    updater.setUpgradeProgress(percentOf(des))
    logger.debug({ message: '增量更新进度', extra: { percent: updater.percent } })
  },
  'update.incReady'() {
    logger.info({ message: '增量更新已就绪' })
    useUpdaterStore().setUpgradeStatus(UpgradeState.Downloaded)
  },
  'update.incClosed'({ des }) {
    const { type, status } = des as { type: UpgradeTypeText; status?: number }
    const updater = useUpdaterStore()
    // Stored before the full upgrade starts, because eleProgress drops its reports while the store
    // names another type.
    updater.setUpgradeInfo({ type })
    if (type === UpgradeType.Full) {
      logger.info({ message: '降级为全量更新' })
      return shellUpgrade()
    }
    // A message without a status keeps the present one; a status of 0 is still taken over.
    updater.setUpgradeStatus(status ?? updater.status)
    const name = UpgradeStateNames[updater.status]
    logger.info({ message: '增量更新关闭', extra: { status: name, type } })
  },
  'update.incError'({ des }) {
    logger.warn({ message: '增量更新出错，降级为全量更新', extra: { error: des } })
    return shellUpgrade()
  },
}

/**
 * A message whose type has no handler is passed over in silence.
 */
export const onUpdateMessage = (message: UpdateMessage) => void handlers[message.type]?.(message)
