import { type Ref, computed, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { appConfig } from '#common/appConfig'
import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isTrustedPage, tenantDataCenterUrl } from '#http'
import { withoutQuery } from '#http/address'
import { buildSsoUrl, needsSsoLogin } from '#http/ssoUrl'
import { KWIMCache } from '#im/cache'
import { Toast, applyPortalTheme } from '#web/base'
import type WebContainer from '#web/shared/web-container/WebContainer.vue'
import { openLink } from '../openLink'
import { withParameters } from '#web/shared/web-container/withParameters'

const partition = 'persist:work'

/** The service's workbench: each load signs on anew. */
export function useWorkbench(host: Ref<InstanceType<typeof WebContainer> | null>) {
  const url = ref('')
  /** The page shows itself in the language that stands here. */
  const userAgent = computed(() => {
    const locale = vuexBridge.getLanguage().alias ?? 'zh_CN'
    return `${navigator.userAgent} BrelBrowser/${appConfig.version}-${appConfig.build} locale=${locale}`
  })
  const home = () => tenantDataCenterUrl('')
  const signOn = (address: string, useCasLogin = false) =>
    buildSsoUrl({ url: address, tenant_id: vuexBridge.getTenantId(), useCasLogin })

  /** The page asks its visitor to sign in himself. */
  let isUnsigned = false

  async function addressOfNow() {
    const plain = withParameters(home(), { from: 'PCClient' })
    const signed = await signOn(plain, true)
    if (signed === plain) {
      logger.error({ message: '工作台单点登录失败', extra: { url: withoutQuery(plain) } })
      // the view asks again and again for a page that does not come; where nobody is to be signed in, nothing failed
      if (!isUnsigned && needsSsoLogin(plain))
        Toast({ message: lang('单点登录失败，请检查网络'), type: 'warn', duration: 3000 })
    }
    isUnsigned = signed === plain
    logger.info({ message: '初始化工作台', extra: { url: withoutQuery(signed) } })
    return signed
  }
  void addressOfNow().then(address => (url.value ||= address))

  /** The newest of several wins. */
  let newest = 0
  async function reload() {
    const own = ++newest
    isUnsigned = false
    const address = await addressOfNow()
    const id = await host.value?.getWebview()?.id
    await askShell('clear-webview-cache', { partition, id }).catch(() => {})
    if (own !== newest) return
    // The view keeps the address, for when it loads by itself after a lost link.
    if (address === url.value) await host.value?.loadURL(address)
    else url.value = address
  }

  async function changeSpace({ tenantId, identities }: Fields) {
    const spaces = KWIMCache.getDigestManager().spaceList.array
    const space = spaces.find(known => known.tenantId && known.tenantId === textOf(tenantId))
    if (!space) return
    const [identity] = recordsOf(identities)
    await pageActions.switchSpace({
      ...space,
      name: space.name ?? '',
      tenantId: textOf(tenantId),
      identity: identity && textOf(identity.id),
      doubleCheckFlag: false,
    })
  }

  const answers: Record<string, (data: Fields, message: Fields) => unknown> = {
    THEME_UPDATE: ({ color, dtsTheme, textColor, pcEnable }) =>
      applyPortalTheme({
        currentTheme: textOf(color),
        theme: textOf(dtsTheme),
        textColor: textOf(textColor),
        pcEnable: pcEnable === true || pcEnable === 'true',
      }),
    LOGOUT: () => $eventbus.$emit('logout'),
    CHANGE_SPACE: changeSpace,
    FILE_DOWNLOAD: (_data, message) => pageActions.startLibraryDownload(message),
  }

  return {
    url,
    userAgent,
    addressOfNow,
    reload,
    /** What could not be signed on the last time may be by now. */
    comeBack: () => void (isUnsigned && needsSsoLogin(home()) && reload()),
    /** Only the workbench itself may sign the user out or switch his space. */
    onMessage(record: unknown) {
      const message = fieldsOf(record)
      const type = textOf(message.type)
      if (!Object.hasOwn(answers, type) || !isTrustedPage(host.value?.hostedPage.address() ?? '')) return
      void Promise.resolve(answers[type]!(fieldsOf(message.data), message)).catch(() => {})
    },
    async openInBrowser() {
      reportUsage({ dtxt: 'korvane_workspace_open_browser' })
      const address = await signOn(home())
      logger.info({ message: '打开浏览器工作台', extra: { url: withoutQuery(address) } })
      await openLink({ url: address, use: 'systemBrowser' })
    },
    async openInWindow() {
      const address = await signOn(home())
      logger.info({ message: '打开工作台内置浏览器窗口', extra: { url: withoutQuery(address) } })
      await openLink({ url: address, use: 'internalBrowser', partition })
    },
  }
}
