import { BrowserType } from '#constant/browserKinds'
import { clientSession } from '#common/clientSession'
import { $eventbus } from '#common/eventbus'
import { copyOf, textIn } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { SpaceRecord } from '#common/records'
import { askShell, reportUsage } from '#common/shell'
import { isError, serviceApi } from '#http'
import { setAuthCookies } from '#http/authCookies'
import type { SpaceSwitch } from '#http/common'
import { updateHttpDomains } from '#http/domainUpdates'
import { type ExtendErrorMsg, noticeOf } from '#http/loginRecords'
import {
  Toast,
  confirm,
  languageService,
  useCommonStore,
  useTenantStore,
  useUserStore,
  waitInSight,
} from '#web/base'
import type { openMultiVerifyDialog } from '#web/login/verify/openMultiVerifyDialog'
import { attempt } from '#common/attempt'
import { useSessionStore } from '#web/base/store/session'
import { requestStyleConfig } from '../session/theme'
import { loadTenantSettings } from './tenantSettings'
import { drawWatermark } from './watermark'

type OpenDialog = typeof openMultiVerifyDialog

/** Everything that the page, the shell and the next start know of the user's space. */
function updateUserInfo(reply: SpaceSwitch, space: SpaceRecord) {
  const store = useUserStore()
  const userInfo = {
    ...copyOf(store.userInfo),
    qz_name: space.name,
    qz_id: space.id,
    tenant_id: space.tenantId,
    identityId: space.identity,
    dept_id: reply.deptId,
    vlt_access_token: reply.vltAccessTokenVersion,
    defaultLocale: textIn(reply.a00info?.defaultLocale),
    waterMarkUrl: '',
  }
  store.update_userinfo({ userInfo })
  void clientSession.setLogonUser({ ...clientSession.getUnLoginUser(), ...userInfo })
  return userInfo
}

/** The address of an open widget belongs to the tenant. */
async function reopenWidget() {
  const template = (await useTenantStore().getWidgetTemplates()).at(-1)
  const stored = await askShell('widget.getConfig')
  const widget = stored.find(({ id, enabled }) => enabled && id === template?.id)
  if (template && widget) await askShell('widget.create', { ...widget, url: template.url })
}

/** With the language comes the navigation: a theme that is slow must not keep that of the last space on show. */
async function showInNewTenant(locale?: string) {
  void attempt('请求租户主题', requestStyleConfig)
  await attempt('切换语言', () => languageService.changeLanguage(locale))
  await attempt('更新桌面组件', reopenWidget)
}

/** Whoever hears of the new space finds its user record, cookies, addresses and settings in place. */
async function updateTenantData(reply: SpaceSwitch, space: SpaceRecord) {
  if (useSessionStore().isLeaving) return
  const { id: spaceId, tenantId } = space
  const userInfo = updateUserInfo(reply, space)
  await attempt('同步当前空间', () => askShell('korvane.setContext', { tenantId, spaceId, userInfo }))
  await attempt('设置空间Cookie', () => setAuthCookies(reply))
  await attempt('更新服务域名', () => updateHttpDomains(reply.mdc, true))
  await attempt('加载租户配置', loadTenantSettings)
  $eventbus.$emit('onSpaceChanged')

  void showInNewTenant(reply.locale)
  void attempt('绘制水印', drawWatermark)
  void attempt('关闭内置浏览器', () =>
    askShell('browser.closeWindow', { browserType: BrowserType.TabBrowserWindow }),
  )
  void attempt('释放会议SDK', () => askShell('tencent-unIniteSDK', { reason: 'delayRelease' }))
  reportUsage({ dtxt: 'change_space' })
  useCommonStore().update_task_url('')
}

let lastInTurn = Promise.resolve()

/** One switch at a time: the ids of one tenant must not meet the cookies of another. */
function inTurn(run: () => Promise<void>) {
  const turn = lastInTurn.then(run)
  lastInTurn = turn.catch(() => {})
  return turn
}

function handleMultipleVerify(
  { doubleLoginList = [], doubleToken = '' }: ExtendErrorMsg,
  space: SpaceRecord,
  openDialog: OpenDialog,
) {
  const success = (reply: SpaceSwitch) => void inTurn(() => updateTenantData(reply, space))
  confirm({
    title: lang('提示'),
    message: lang('为了您的账号安全，本次登录需要进行双因子认证'),
    success: () => void openDialog({ doubleLoginList, doubleToken, qzInfo: space, success }),
  })
}

let newest: (Pick<SpaceRecord, 'id' | 'identity'> & { end: Promise<void> }) | undefined

/**
 * Makes the whole client work for another space of the user's. A refusal is shown and changes nothing. Asked again
 * for the space and identity to which it is on its way, as by a double click, it goes there once.
 */
export function switchSpace(space: SpaceRecord, openDialog: OpenDialog): Promise<void> {
  const { id, identity } = space
  if (newest?.id === id && newest.identity === identity) return newest.end
  const end = inTurn(() => askForSpace(space, openDialog)).finally(() => {
    if (newest?.end === end) newest = undefined
  })
  newest = { id, identity, end }
  void waitInSight(end)
  return end
}

async function askForSpace(space: SpaceRecord, openDialog: OpenDialog): Promise<void> {
  const { id: qzId, identity, doubleCheckFlag, tenantId } = space
  const { lang: systemLanguage } = await languageService.detectLocale()
  logger.info({ message: '切换租户', extra: { qzId, tenantId } })
  const accessToken = useUserStore().userInfo.token
  const reply = await serviceApi.common.switchSpace({
    qzId,
    identity,
    accessToken,
    doubleCheckFlag,
    systemLanguage,
  })
  if (!isError(reply)) return updateTenantData(reply, space)
  const notice = noticeOf(reply)
  if (notice?.doubleLoginList?.length) handleMultipleVerify(notice, space, openDialog)
  else Toast(reply.response.message)
}
