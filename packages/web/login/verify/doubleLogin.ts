import type { DoubleType, LoginReply } from '#http/loginRecords'

/** What is known of the user who proves himself: the account form, or the signed-in user's number. */
export interface KnownUser {
  username?: string
  countryCode?: string
  countryCodeCur?: string
  isAutoLogin?: boolean
}

/** The space that a signed-in user switches to. */
export interface TargetSpace {
  id: string | number
  tenantId: string
}

/** What each way of proving oneself a second time gets. */
export interface WayProps {
  /** Names the refused sign-in or switch. */
  doubleToken: string
  transmitData?: KnownUser
  doubleType: DoubleType
  qzInfo?: TargetSpace
}

export interface WayEvents {
  loginSuccess: [reply: LoginReply]
}

/** How things stand with one of the ways. */
export interface DoubleLoginInfo {
  /** False: the user has to prove elsewhere who he is before this way works. */
  initFlag?: boolean
  errorMsg?: string
  extendErrorMsg?: {
    /** Where an authenticator is bound anew, and where the face and the real name are registered. */
    mfaUserAuthUrl?: string
    faceUserAuthUrl?: string
    button?: { isMain?: boolean; url?: string }[]
  }
  vltUserInfoDto?: { userMobileCountrycode?: string; userMobile?: string }
  mfaInitDTO?: {
    /** Binds an authenticator; there while none is bound. */
    qrCodeContent?: string
    bindFlag?: boolean
  }
  dianjuFace?: {
    verifyId: string
    /** The picture of the code to scan. */
    verifyImg: string
    /** Epoch milliseconds. */
    expirationTime?: number
  }
}
