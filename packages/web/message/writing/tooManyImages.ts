import { lang } from '#common/language'
import { Toast } from '#web/base'

/** So many pictures fit into one message. */
export const mostImages = 9

export const tooManyImages = () =>
  Toast({
    message: lang('图文合集中一次最多只能发送<%=num%>张图片', { num: mostImages }),
    type: 'warn',
    position: 'top',
  })
