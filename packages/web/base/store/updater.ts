import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  UpgradeState,
  UpgradeStateNames,
  UpgradeTrigger,
  type UpgradeTriggerName,
  UpgradeType,
  type UpgradeTypeText,
} from '#constant/upgrade'
import type { Release } from '#constant/releaseVersion'
import { logger } from '#common/logger'
import type { ReleaseCheck } from '#http/updater'

const canaryKey = ({ version, build }: Release) => (version ? `${version}-${build ?? ''}` : '')

/** Whether both name the same release; nothing is the same as no release. */
export const isSameCanary = (one: Release, other: Release): boolean =>
  canaryKey(one) !== '' && canaryKey(one) === canaryKey(other)

const { Downloading, Downloaded, None, has, not } = UpgradeState
const automatic: string[] = [UpgradeTrigger.OnReceiveIM, UpgradeTrigger.OnUserLogin]
const nothing = (): Release => ({ version: null, build: null })

interface UpgradeInfo {
  /** The release notes under the icon are open. */
  showRocketCarrier: boolean
  type: UpgradeTypeText
  autoDownload: boolean
  /** The release must be installed. */
  force: boolean
  /** What has come of the last try to install such a release, when it was not that. */
  trouble: string
  /** The user works on in spite of it, until it comes back. */
  isPutOff: boolean
}

/** What is known of a newer client, and how far it is here. */
export const useUpdaterStore = defineStore('updater', () => {
  const info = ref<UpgradeInfo>({
    showRocketCarrier: false,
    type: UpgradeType.Full,
    autoDownload: false,
    force: false,
    trouble: '',
    isPutOff: false,
  })
  const trigger = ref<string>(UpgradeTrigger.OnUserLogin)
  const status = ref<number>(None)
  const percent = ref(0)
  /** The release whose download has ended. */
  const downloadedCanary = ref(nothing())
  const canary = ref<ReleaseCheck>({})

  const isDownloading = computed(() => has(status.value, Downloading) && not(status.value, Downloaded))
  const isInstallationReady = computed(
    () => has(status.value, Downloaded) && isSameCanary(downloadedCanary.value, canary.value),
  )

  function setUpgradeStatus(bit: number) {
    status.value |= bit
    if (bit === Downloaded) {
      const { version, build } = canary.value
      downloadedCanary.value = { version, build }
    }
    const isAsked = info.value.autoDownload || !automatic.includes(trigger.value)
    info.value.showRocketCarrier = bit === Downloaded || !isAsked
  }

  function setUpgradeStatusForce(value: number) {
    status.value = value
    if (value === None) downloadedCanary.value = nothing()
    logger.info({ message: '设置升级状态', extra: { status: UpgradeStateNames[value] ?? value } })
  }

  /** The addresses of one release never serve another. */
  function setUpgradeCanary(answer: ReleaseCheck) {
    const isOther = Boolean(answer.version) && !isSameCanary(answer, canary.value)
    canary.value = isOther ? { ...answer } : { ...canary.value, ...answer }
  }

  return {
    info,
    trigger,
    status,
    percent,
    downloadedCanary,
    canary,

    upgradeInfo: computed(() => ({
      ...info.value,
      update: canary.value.update,
      status: status.value,
      percent: percent.value,
    })),
    upgradeCanary: computed(() => canary.value),
    hasNewVersion: computed(() => canary.value.update === true),
    /** Whether the top bar has the icon. */
    showRocket: computed(() => canary.value.update === true && !info.value.force),
    /** Whether a release that must be installed covers everything else. */
    isInTheWay: computed(
      () =>
        info.value.force &&
        !info.value.isPutOff &&
        (isInstallationReady.value || isDownloading.value || info.value.trouble !== ''),
    ),
    isDownloading,
    showProgressOfSettingPanel: isDownloading,
    isInstallationReady,

    setUpgradeProgress: (value: number | string) => void (percent.value = Math.round(Number(value) || 0)),
    setUpgradeInfo: (change: Partial<UpgradeInfo>) => void Object.assign(info.value, change),
    setUpgradeTrigger: (name: UpgradeTriggerName) => void (trigger.value = UpgradeTrigger[name]),
    setUpgradeStatus,
    setUpgradeStatusForce,
    setUpgradeCanary,
  }
})
