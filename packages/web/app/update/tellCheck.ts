import type { UpgradeAnswer } from '#common/actions/upgrade'
import { lang } from '#common/language'
import { Toast } from '#web/base'

/** To a user who has asked. Nothing when there is a newer client: he sees that. */
export function tellCheck(answer: UpgradeAnswer | undefined) {
  if (answer?.hasFailed) Toast(lang('网络异常，请检查网络'))
  else if (answer?.update === false) Toast(lang('您的应用已经是最新版本！'))
}
