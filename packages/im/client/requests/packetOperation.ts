import { errorText } from '#constant/errorText'
import { JumpPacket } from '../frame'
import type { Opcode } from '../opcode'
import type { Callbacks, KWIMChat } from '../types'

export interface PacketCallbacks<Result> extends Callbacks<Result> {
  /** The reply is there, whatever it says. */
  complete?: () => void
}

interface PacketOperation<Options, Reply, Result> {
  kind: Opcode
  /** What to send; nothing for arguments that cannot be used. */
  content: (options: Options) => object | undefined | null | false | ''
  read: (reply: Reply, options: Options) => Result
  /** What `error` hears of a reply that says no; nothing for any other reply. */
  refusal?: (reply: Reply) => unknown
}

/** Replies that did what was asked have no code, or one below those of errors. */
const refusalIn = (reply: unknown) =>
  Number((reply as { code?: number | string } | undefined)?.code) >= 400 && reply

/** An operation whose request and reply are packets of the connection. A reply that never comes calls nobody. */
export const packetOperation =
  <Options, Reply, Result>(
    chat: KWIMChat,
    { kind, content, read, refusal = refusalIn }: PacketOperation<Options, Reply, Result>,
  ) =>
  (options: Options & PacketCallbacks<Result>): void => {
    const { complete, success, error } = options
    let request
    try {
      request = content(options)
    } catch (reason) {
      return error?.(errorText(reason))
    }
    if (!request) return error?.()
    chat.getConnection().send<Reply>(new JumpPacket(request, kind.SEND), reply => {
      complete?.()
      const refused = refusal(reply)
      if (refused) error?.(refused)
      else success?.(read(reply, options))
    })
  }
