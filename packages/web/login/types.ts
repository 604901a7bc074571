import { type DisplaySet } from '#common/userInfo'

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

/** What every way in hands over with a failure. */
export interface FailedAttempt {
  displaySet: DisplaySet
  /** Only the account form has one. */
  form?: AccountFormRecord
}

/** What the device check knows of the sign-in that asked for it. */
export interface NewDevice {
  accessToken?: string
  userMobile?: string
}
