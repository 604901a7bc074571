import type { Router } from 'vue-router'
import type { FoundRecord } from '#common/actions/message'
import { IMGroup } from '#im/cache/groups/group'
import { IMMessage } from '#im/cache/messages/message'
import { launch } from '#web/base'
import ChatRecordLayer from './ChatRecordLayer.vue'
import { fileContextOf } from './chatRecord'

/** Shows a chat record over a page that is no chat, until the user goes on. One without messages shows nothing. */
export function openChatRecord({ messages: given, group, creator, ...record }: FoundRecord, router: Router) {
  const messages = given.filter(message => message instanceof IMMessage)
  if (!messages.length) return
  const source = group instanceof IMGroup ? group : undefined
  const fileContext = fileContextOf({ messages, entityType: record.entityType, group: source, creator })
  const stopHearing = router.afterEach(() => layer.close())
  const layer = launch(
    ChatRecordLayer,
    { record: { ...record, messages, fileContext } },
    { closed: stopHearing },
  )
}
