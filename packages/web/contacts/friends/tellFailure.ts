import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'

/** Says why a friendship has not changed: nothing leaves while there is no connection. */
export const tellFailure = () =>
  void Toast(lang(KWIMCache.isOnline() ? '操作失败，请稍后重试' : '网络异常，请检查网络'))
