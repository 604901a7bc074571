import type { NetProxySetting } from '#constant/records'
import { computed, reactive, ref } from 'vue'
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { getProcessEnv } from '#common/environment'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell, runCommand } from '#common/shell'
import { storage } from '#common/storage'
import { Toast, isAgreed, oneAtATime } from '#web/base'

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

/** Whether the user gives up what this computer keeps for everybody who has signed in here. */
const agreesToForget = () =>
  isAgreed({
    message: lang('切换服务器后，本机所有账号的本地数据将被清除，包括同步文件夹设置和传输记录。是否继续？'),
  })

/** What the client reads at its next start, and nothing of what it knows of a service that it leaves. */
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
  let knownServer = ''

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
    knownServer = serverEntry().value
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

  /** The databases of all members; nothing where nobody has signed in yet. */
  async function findDatabases() {
    const folder = await askShell('app-getPath', { name: 'userData' }).catch(() => '')
    if (!folder) return void logger.error({ message: '未找到用户数据目录，本地数据库未清理' })
    const path = `${folder}/sqlite`
    return (await askShell('fs-exists', path)) ? path : undefined
  }

  /** Everything kept on this computer belongs to the service that the client leaves. */
  function forgetLocalData(databases?: string) {
    storage.clear()
    const { error } = databases ? runCommand('fs-rm', { path: databases }) : {}
    if (error) logger.error({ message: '清理本地数据库失败', extra: { error } })
  }

  const [handleSave, isSaving] = oneAtATime(async () => {
    const isNewServer = serverEntry().value !== knownServer
    const databases = isNewServer ? await findDatabases() : undefined
    if (databases && !(await agreesToForget())) return
    try {
      await writeSettings()
    } catch (error) {
      logger.error({ message: '保存服务器配置失败', extra: { error } })
      return Toast({ message: lang('配置未能保存，请检查磁盘空间和文件权限后重试'), type: 'fail' })
    }
    if (isNewServer) forgetLocalData(databases)
    await new Promise(passed => setTimeout(passed, pauseBeforeRestart))
    await askShell('app-quitAndRelaunch')
  })

  return { currentStage, defaultDomain, proxyInfo, isSaving, settingList, read, handleSave }
}
