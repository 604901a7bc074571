import { appConfig } from '#common/appConfig'
import { lang } from '#common/language'
import { type CallSettings, call } from './call'
import { pageLanguage } from './loginFields'
import type { ExtendErrorMsg } from './loginRecords'
import { ServiceError, isError } from './serviceError'

export const resetPasswordPage = () => `${appConfig.dovHost}/sorrel-ec-base/login/pc/toResetPwd`

/** "/…/" as some services write them, or the pattern alone. An unreadable rule holds nobody up. */
function breaksRule(password: string, rules: string[]) {
  try {
    return rules.some(rule => !new RegExp(rule.startsWith('/') ? rule.slice(1, -1) : rule).test(password))
  } catch {
    return false
  }
}

export async function meetsPasswordRules(loginName: string, password: string, patience: CallSettings) {
  const query = { loginName, locale: pageLanguage() }
  const path = '/sorrel-ec-base/nluser/pc/getVltPwdRule'
  const reply = await call.get<{ pswRuleMap?: Record<string, string> }>(path, query, {
    ...patience,
    signed: true,
  })
  return isError(reply) || !breaksRule(password, Object.values(reply?.pswRuleMap ?? {}))
}

/** The service refuses a password that has become too weak. Here the user learns where to change it. */
export function weakPasswordRefusal() {
  const extendErrorMsg: ExtendErrorMsg = {
    title: lang('登录失败'),
    content: lang('密码不符合强度,请重置密码'),
    button: [
      { isMain: true, name: lang('修改密码'), type: 'link', url: resetPasswordPage() },
      { isMain: false, name: lang('取消') },
    ],
  }
  return new ServiceError({
    code: -1,
    message: lang('密码不符合强度,请重置密码'),
    response: { data: { extendErrorMsg } },
  })
}
