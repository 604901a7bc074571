import type { InvokeChannels } from '#constant/channels'
import type { BrelWindow } from '#main/types'
import type { ShellActions } from '#main/actions/index'

/** An action's data may be left out when nothing in it is needed. */
type Optional<Arguments extends unknown[]> = Arguments extends [infer Data]
  ? {} extends Data
    ? [data?: Data]
    : Arguments
  : Arguments

type AsPageSees<Action> = Action extends (window: BrelWindow, ...args: infer Arguments) => infer Answer
  ? (...args: Optional<Arguments>) => Awaited<Answer>
  : never

/** The shell's actions without the calling window, which the shell adds itself. */
export type ActionSignatures = { [Name in keyof ShellActions]: AsPageSees<ShellActions[Name]> }

/** Whatever `invoke` reaches. */
export type Invokable = InvokeChannels & ActionSignatures

/** The short form that page code takes as a parameter, so that tests can hand in their own. */
export type Invoke = <Channel extends keyof Invokable>(
  channel: Channel,
  ...args: Parameters<Invokable[Channel]>
) => Promise<Awaited<ReturnType<Invokable[Channel]>>>
