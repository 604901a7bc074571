import type { TwoFactorAuthResult } from '../records'

export interface LoginEvents {
  /** Without an `end` the user has asked for it himself. `reason` is told to whoever did not. */
  logout: [end?: { unAvailableToken?: boolean; reason?: string }]
  /** The service refused a request because the session has ended there. */
  onValidTokenRequest: []
  onLoginByToken: [shortToken: string]
  login: []
  onTwoFactorAuthResult: [result: TwoFactorAuthResult]
}
