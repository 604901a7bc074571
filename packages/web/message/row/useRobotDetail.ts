import { onBeforeUnmount, onMounted } from 'vue'
import { $eventbus } from '#common/eventbus'
import type { IMMessage } from '#im/cache/messages/message'
import { openRobotDetail } from './openNameCard'

/** The rows on the screen, by what gives their messages. They all show the open conversation. */
const rows = new Set<() => IMMessage>()

const answer = (robotUserId: string) => {
  for (const message of rows) return openRobotDetail(robotUserId, message())
}

let end = () => {}

/** Panels ask for a robot of the open conversation. One row answers for all. */
export function useRobotDetail(message: () => IMMessage) {
  onMounted(() => {
    if (!rows.size) end = $eventbus.hear({ openRobotDetailFun: answer })
    rows.add(message)
  })
  onBeforeUnmount(() => {
    rows.delete(message)
    if (!rows.size) end()
  })
}
