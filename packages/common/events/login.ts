import { type TwoFactorAuthResult } from '../records'

export interface LoginEvents {
  /** `reason` is told to whoever did not ask for it. */
  logout: [end?: { unAvailableToken?: boolean; reason?: string }]
  /** The service refused a request because the session has ended there. */
  onValidTokenRequest: []
  onLoginByToken: [shortToken: string]
  login: []
  onTwoFactorAuthResult: [result: TwoFactorAuthResult]
}
