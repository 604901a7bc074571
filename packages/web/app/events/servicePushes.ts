import { assistantIdOf } from '#common/ids'
import { numberIn, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import type { Push } from '#im/client'
import type { Surroundings } from '#web/notification/surroundings'

/** An assistant that every tenant has. */
const commonAssistant = assistantIdOf('d211a954-b5cf-4080-9124-009099791388')

/** What the service and its assistants ask of this computer. */
export function servicePushes({ ask, openConversation }: Surroundings) {
  /** The support wants to see what went wrong here. */
  async function upload(attributes: Push['attributes']) {
    const type = numberIn(attributes.type)
    if (type === 1) {
      await ask('browser.uploadLogs', 'proactively')
      await ask('tencent-uploadLogs')
    }
    if (type === 2) await ask('browser.uploadSqlite', 'sqlite')
    if (type === 3) await ask('browser.uploadTencentLogs', 'tencentLog')
  }

  /** The open assistant shows the request itself. */
  async function cast(attributes: Push['attributes']) {
    const open = openConversation()?.id
    if (open === commonAssistant || open === assistantIdOf(textOf(attributes.vltUserID))) return
    if (attributes.action === 'close') return pageActions.stopScreenCast()
    return pageActions.castByCommand({ ...attributes, isTip: 1, isAuto: attributes.code ? 1 : 0 })
  }

  const handlers = new Map([
    ['uploadKorvanePcLog', upload],
    ['EC_SECRETARY_SCREEN_CASTING', cast],
  ])

  return {
    async onTransparentMessage(push: Push) {
      await handlers.get(push.category)?.(push.attributes)
    },
  }
}
