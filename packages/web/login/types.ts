import type { DisplaySet } from '#common/userInfo'
import type { ServiceError } from '#http'
import type { LoginReply } from '#http/loginRecords'

/** What the user typed into the account form. */
export interface AccountFormRecord {
  username: string
  password: string
  verifCode: string
  /** The form asked for a verification code in place of the password. */
  showVerificationCode: boolean
  /** Names the request that sent the code. */
  sessid: string
  countryCodeCur: string
  /** The user name is a mobile number. */
  usernameMobileModel: boolean
  isAutoLogin?: boolean
}

/** Sends a sign-in again that the service held up, once the reason is gone. */
export type RepeatSignIn = () => Promise<LoginReply | ServiceError>

/** What every way in hands over with its outcome. */
export interface Attempt {
  displaySet: DisplaySet
  /** Only the account form has one. */
  form?: AccountFormRecord
  repeat?: RepeatSignIn
}

/** How a way in reports to the login page. */
export interface WayInEvents {
  loginSuccessCallback: [reply: LoginReply, displaySet: DisplaySet, repeat?: RepeatSignIn]
  errorCallback: [error: ServiceError, attempt: Attempt]
}

/** What the device check knows of the sign-in that asked for it. */
export interface NewDevice {
  accessToken?: string
  userMobile?: string
}
