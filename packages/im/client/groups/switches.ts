import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { Callbacks, KWIMChat } from '../types'

interface InGroup {
  /** The group's id. */
  mucid: string
}

interface BlackListChange {
  type: 'addBlackList' | 'removeBlackList'
  usernames: string[]
}

type Answer = Record<string, unknown>

/** What owners and administrators allow in a group. Without a group nothing happens, and nobody is told. */
export function groupSwitches(chat: KWIMChat) {
  const { http, im, own } = imService(chat)

  function inGroup<Options>(request: (options: Options & InGroup) => [path: string, body?: object]) {
    const send = operation((options: Options & InGroup) => http.post<Answer>(...request(options)))
    return (options: Options & InGroup & Callbacks<Answer>): void => {
      if (options.mucid) send(options)
    }
  }

  return {
    setGroupSafeModel: inGroup(({ mucid }) => [own`rooms/${mucid}/safeModel`]),
    cancleGroupSafeModel: inGroup(({ mucid }) => [own`remove/rooms/${mucid}/safeModel`]),
    /** Whether every member may call all others. */
    setGroupMemAtAll: inGroup(({ mucid }) => [own`mucmemberatall/${mucid}`]),
    cancelGroupMemAtAll: inGroup(({ mucid }) => [own`remove/mucmemberatall/${mucid}`]),
    /** Mutes all members, or with "delete" lets them speak again. */
    switchGroupBanned: inGroup(({ mucid, type }: InGroup & { type?: string }) => [
      type === 'delete' ? own`remove/mucbanned/${mucid}` : own`mucbanned/${mucid}`,
    ]),
    setGroupIsolateMode: inGroup(({ mucid, private: isPrivate }: InGroup & { private: boolean }) => [
      im`roomsetting/${chat.getUserID()}/${mucid}/private`,
      { private: isPrivate },
    ]),
    modifyGroupBlackMems: inGroup(({ mucid, body }: InGroup & { body: BlackListChange }) => [
      own`mucbanned/${mucid}/blackList`,
      body,
    ]),
  }
}
