/*
 * Fetches the current tenant's settings and spreads them over the user settings, the to-do cache,
 * the recall intervals and the avatar theme. `loadTenantSettings` waits for one answer, applies it
 * through `goBy`, and then starts the requests for the banner, the group code and the assistants
 * without waiting for them. After a failure it applies the defaults and keeps asking in the
 * background. The tenant can change during a request, so settings and group code are written only
 * if the tenant is still the one they were asked for.
 */
import { envFlags } from '#common/appConfig'
import { logger } from '#common/logger'
import { storedValues } from '#common/storage'
import { untilDone } from '#http/untilAnswered'
import type { UserSetting } from '#common/userSetting'
import { saveUserSettings } from '#common/storedSettings'
import { isError, serviceApi } from '#http'
import type { TenantSetting } from '#http/todoCenter'
import { KWIMCache } from '#im/cache'
import { useCommonStore, useUserStore } from '#web/base'
import { refreshRobotList, refreshSecretaryList } from '#web/assistants/secretaries'
import { attempt } from '#common/attempt'

/** The tenant's switches as the settings keep them. Only a private deployment can do without tasks and schedules. */
function featuresOf({ funcSetting, todoSetting }: TenantSetting, isPrivate: boolean) {
  const { superGroup, aiEnhance, xtbg, superEntrance, advancedSpeech, securityInspection } = funcSetting ?? {}
  return {
    todoModule: todoSetting?.todoModule || 1,
    aiEnhance: Boolean(superGroup || aiEnhance),
    superGroup: Boolean(superGroup),
    xtbg: isPrivate ? xtbg : 1,
    superEntrance: Boolean(superEntrance),
    advancedSpeech: advancedSpeech || 0,
    securityInspection: securityInspection || 0,
  } satisfies UserSetting
}

/** What the login page shows the next time. */
async function updateLoginBanner() {
  const reply = await serviceApi.common.getPcLoginBanners()
  // A failure counts as an empty reply, so it clears the stored banner. Below, spreading `false`
  // or 0 adds nothing, which leaves out a part that is switched off or empty.
  const { isPcLoginAdCustom, loginBanner, isPcLogoCustom, logoBanner } = isError(reply) ? {} : (reply ?? {})
  storedValues.loginBanner({
    ...(isPcLoginAdCustom === 1 && Array.isArray(loginBanner) && loginBanner.length && { loginBanner }),
    ...(isPcLogoCustom === 1 && logoBanner && { logoBanner }),
  })
}

const currentTenant = () => useUserStore().userInfo.tenant_id

async function updateGroupCode(tenantId?: string) {
  const reply = await serviceApi.common.getTenantGroupCode({ tenantId })
  if (isError(reply)) {
    logger.error({ message: '获取租户组编码失败', extra: { message: reply.response.message } })
  }
  if (tenantId !== currentTenant()) return
  // The record is read after the reply, so changes made to it during the request are not
  // overwritten.
  const store = useUserStore()
  const groupCode = isError(reply) ? '' : String(reply ?? '')
  store.update_userinfo({ userInfo: { ...store.userInfo, groupCode } })
}

function goBy(settings: TenantSetting, isPrivate: boolean) {
  const tenantId = currentTenant()
  const { funcSetting, msgRecallTime, contactSetting } = settings
  const features = featuresOf(settings, isPrivate)
  KWIMCache.getTodoManager().todoStyle = features.todoModule
  logger.info({ message: '获取当前租户设置', extra: { funcSetting } })
  // The type is checked and not the truth, so a time of 0 is stored too. Without a number the
  // tenant's earlier interval stays.
  if (tenantId && typeof msgRecallTime === 'number') {
    KWIMCache.getConfig().REVOKE.INTERVAL[tenantId] = msgRecallTime * 1000
  }
  saveUserSettings(features)
  useCommonStore().update_theme_avatar(contactSetting?.avatarColorMode ?? 0)
}

/**
 * Loads what the tenant allows its members; resolves when the page goes by it. The defaults hold until there is an
 * answer. One for a tenant that the user has left meanwhile is dropped.
 */
export async function loadTenantSettings(isPrivate = envFlags.privateStage): Promise<void> {
  const tenantId = currentTenant()
  const isWanted = () => tenantId === currentTenant()
  const ask = () => serviceApi.todoCenter.getTenantSetting()
  const reply = await ask()
  // Leaves out the follow-up requests as well, since they would be for the tenant just left.
  if (!isWanted()) return
  goBy(isError(reply) ? {} : (reply ?? {}), isPrivate)
  if (isError(reply)) {
    // Returns the error itself while there is no answer, and true once the settings are applied or
    // no longer wanted.
    const askAgain = async () => {
      const settings = await ask()
      if (isError(settings)) return settings
      if (!isWanted()) return true
      goBy(settings ?? {}, isPrivate)
      // by the defaults the user had none
      void attempt('刷新秘书列表', () => refreshSecretaryList({ force: true }))
      return true
    }
    // Not awaited: the load resolves while the defaults hold.
    untilDone(askAgain, { event: '加载租户配置', isWanted, clock: KWIMCache.clock })
  }

  // Started after `goBy`, because the settings decide whether there are secretaries to fetch.
  void attempt('更新登录页横幅', updateLoginBanner)
  void attempt('更新租户组编码', () => updateGroupCode(tenantId))
  void attempt('刷新秘书列表', refreshSecretaryList)
  void attempt('刷新机器人列表', refreshRobotList)
}
