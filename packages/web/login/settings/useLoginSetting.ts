import { type NetProxySetting } from '#constant/records'
import { computed, reactive, ref } from 'vue'
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { getProcessEnv } from '#common/environment'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell, runCommand } from '#common/shell'
import { storage } from '#common/storage'
import { Toast } from '#web/base'

const pauseBeforeRestart = 500

export const stages = [
  { id: 'test', name: '测试' },
  { id: 'daily', name: '日常' },
  { id: 'pre', name: '预发' },
  { id: 'production', name: '生产' },
]

/** Stored addresses end without a slash. */
const withoutSlash = (address: string) => address.replace(/\/$/, '')

export const dataCentres = () => [
  {
    name: '国内数据中心',
    address: withoutSlash(deploymentSettings.stages.production.dovHost),
    icon: 'icon-land',
  },
  { name: '海外数据中心', address: withoutSlash(deploymentSettings.overseasDomain), icon: 'icon-global' },
]

const tabs = {
  domain: '服务器地址',
  env: '切换环境',
  dataCenter: '切换数据中心',
  netProxy: '网络代理设置',
}

const environmentText = (name: string) => String(getProcessEnv(name) ?? '')

/** What the client reads at its next start, and nothing of what it knows of the service it leaves. */
export function useLoginSetting() {
  const openEnvSetting = ref(false)
  const currentStage = ref(environmentText('KORVANE_STAGE') || 'production')
  const defaultDomain = ref(environmentText('KORVANE_DOMAIN'))
  const proxyInfo = reactive<NetProxySetting>({
    useNetProxy: 0,
    address: '',
    port: '',
    username: '',
    password: '',
  })
  const isSaving = ref(false)

  /** Private servers have an address, test environments a name. */
  const serverTab = computed((): keyof typeof tabs => {
    if (envFlags.privateStage) return 'domain'
    return envFlags.alpha || openEnvSetting.value ? 'env' : 'dataCenter'
  })
  const settingList = computed(() =>
    [serverTab.value, 'netProxy' as const].map(key => ({ key, name: tabs[key] })),
  )

  async function read() {
    if (!envFlags.privateStage) defaultDomain.value ||= dataCentres()[0]?.address ?? ''
    openEnvSetting.value = !!(await askShell('get-file-cache', { key: 'open-env' }))
    Object.assign(proxyInfo, await askShell('get-net-proxy'))
  }

  /** The deployment's own server needs no entry: the client follows it when it moves. */
  function serverEntry() {
    if (serverTab.value === 'env') return { key: 'KORVANE_STAGE', value: currentStage.value }
    const address = withoutSlash(defaultDomain.value)
    const isOwn = serverTab.value === 'dataCenter' && address === dataCentres()[0]?.address
    return { key: 'KORVANE_DOMAIN', value: isOwn ? '' : address }
  }

  async function writeSettings() {
    const written = await askShell('update-dot-env', [serverEntry()])
    if (written.status === 'failed') throw new Error(written.e)
    await askShell('set-net-proxy', { ...proxyInfo })
  }

  /** Everything kept on this computer belongs to the service that the client leaves. */
  async function forgetLocalData() {
    storage.clear()
    const folder = await askShell('app-getPath', { name: 'userData' }).catch(() => '')
    if (!folder) return logger.error({ message: '未找到用户数据目录，本地数据库未清理' })
    const { error } = runCommand('fs-rm', { path: `${folder}/sqlite` })
    if (error) logger.error({ message: '清理本地数据库失败', extra: { error } })
  }

  async function handleSave() {
    if (isSaving.value) return
    isSaving.value = true
    try {
      await writeSettings()
    } catch (error) {
      isSaving.value = false
      logger.error({ message: '保存服务器配置失败', extra: { error } })
      return Toast({ message: lang('配置未能保存，请检查磁盘空间和文件权限后重试'), type: 'fail' })
    }
    await forgetLocalData()
    setTimeout(() => void askShell('app-quitAndRelaunch'), pauseBeforeRestart)
  }

  return { currentStage, defaultDomain, proxyInfo, isSaving, settingList, read, handleSave }
}
