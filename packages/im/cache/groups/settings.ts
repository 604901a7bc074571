import { logger } from '#common/logger'
import type { Callbacks, KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { ask } from './ask'
import type { GroupRequest, GroupSettings } from './records'

type Answer = Record<string, unknown>

/** Switches a setting of a cached group. A push brings the change itself, to every member. */
const setting =
  <Options, Result>(
    request: keyof KWIMChat,
    failure: string,
    read: (answer: Answer) => Result,
    fields: (options: Options) => object | undefined = () => ({}),
  ) =>
  (options: GroupRequest & Options & Callbacks<Result>): void => {
    const id = options.id || options.to || ''
    const sent = KWIMCache.getGroupManager().get(id) && fields(options)
    if (!sent) return
    function error(err: unknown) {
      logger.error({ message: failure, extra: { id, err } })
      options.error?.(err)
    }
    ask<Answer>(request, options, { mucid: id, ...sent, error }, (answer = {}) =>
      options.success?.(read(answer)),
    )
  }

const nothing = () => undefined
const whole = (answer: Answer) => answer

const blackList = (type: 'addBlackList' | 'removeBlackList') =>
  setting('modifyGroupBlackMems', '设置群禁言名单失败', whole, ({ mems }: { mems: string[] }) =>
    mems?.length ? { body: { type, usernames: mems } } : undefined,
  )

export const groupSettings = (): GroupSettings => ({
  setSafeModel: setting('setGroupSafeModel', '设置群安全模式失败', nothing),
  cancelSafeModel: setting('cancleGroupSafeModel', '取消群安全模式失败', nothing),
  setMemAtAll: setting('setGroupMemAtAll', '设置群at所有人失败', nothing),
  cancelMemAtAll: setting('cancelGroupMemAtAll', '取消群at所有人失败', nothing),
  setIsolateMode: setting(
    'setGroupIsolateMode',
    '设置群隔离模式失败',
    answer => answer.private,
    (options: { private: boolean }) => ({ private: options.private }),
  ),
  addToBackList: blackList('addBlackList'),
  removeFromBlackList: blackList('removeBlackList'),
  switchBanned: setting('switchGroupBanned', '设置全体禁言失败', whole, ({ open }: { open: boolean }) => ({
    type: open ? 'post' : 'delete',
  })),
})
