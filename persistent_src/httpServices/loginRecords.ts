import type { ApiDomains } from '#constant/records'
import type { CookieReply } from './authCookies'
import { isError } from './serviceError'

/** What a sign-in that the service accepted brings. A refusal may come in this form too: then it has an `errorCode`. */
export interface LoginReply extends CookieReply {
  accessTokenDto?: { accessToken?: string; sn?: string; tenantId?: string }
  baseUserInfo?: {
    memberId?: number
    userName?: string
    userCode?: string
    /** The photo's address. */
    userAvator?: string
    userMobileCountrycode?: string
    userMobile?: string
    userEmail?: string
    /** The id in the unified identity. */
    userId?: string
  }
  /** The space that the user enters. */
  qzBaseDTO?: { qzId?: number; shortName?: string; qzName?: string }
  mappingInfo?: { deptId?: number | string; deptName?: string }
  identity?: { identityId?: string }
  a00info?: { defaultLocale?: string; [cookie: string]: unknown }
  mdc?: ApiDomains
  locale?: string
  errorCode?: number | string
  errorMsg?: string
  /** The user is signed in, and is shown `extendErrorMsg` first. */
  sucessExtendFlag?: boolean | number
  extendErrorMsg?: ExtendErrorMsg
}

export interface NoticeButton {
  isMain?: boolean
  name?: string
  /** "link" opens `url`, "continue" goes on with the sign-in, any other only closes. */
  type?: string
  url?: string
}

/** A way to prove oneself a second time: by text message, authenticator or face. */
export interface DoubleLoginWay {
  loginDoubleType: 'TFA_WAY_NORMAL' | 'TFA_WAY_MFA' | 'TFA_WAY_FACE' | (string & {})
  name?: string
}

/** A dialog that the service asks the client to show. */
export interface ExtendErrorMsg {
  title?: string
  /** A backslash followed by "n" breaks the line. */
  content?: string
  /** Pieces of the text that stand out. */
  highLight?: string[]
  button?: NoticeButton[]
  /** Not empty: the user has to prove himself in one of these ways, with this token. */
  doubleLoginList?: DoubleLoginWay[]
  doubleToken?: string
}

/** The dialog that came with a refusal or with an accepted sign-in. */
export function noticeOf(answer: unknown): ExtendErrorMsg | undefined {
  const holder = isError(answer) ? answer.response.data : answer
  return (holder as { extendErrorMsg?: ExtendErrorMsg } | undefined | null)?.extendErrorMsg
}

/** Whether the second factor belongs to a sign-in or to a switch of tenant. */
export type DoubleType = 'LOGIN' | 'SWITCH'
