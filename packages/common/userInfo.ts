/** Which way into the client the user took last; the next start shows the same one. */
export interface DisplaySet {
  isAutoLogin?: boolean
  showVerificationCode?: boolean
  usernameMobileModel?: boolean
  currentPage?: 'account' | 'qrcode'
}

/** The signed-in user. Empty when nobody is signed in; `member_id` is what counts. */
export interface UserInfo extends DisplaySet {
  /** The service has turned him away since: what is stored here opens to him once it lets him in again. */
  isRefused?: boolean
  /** Access token and sign of the login. */
  token?: string
  sign?: string
  member_id?: string
  name?: string
  userCode?: string
  photo?: string
  country_code?: string
  mobile?: string
  email?: string
  /** The current space, and the tenant that it belongs to. */
  qz_id?: string
  qz_name?: string
  tenant_id?: string
  dept_id?: string
  dept_name?: string
  /** Unified identity: the token and the user's id there. */
  vlt_access_token?: string
  vlt_user_id?: string
  identityId?: string
  defaultLocale?: string
  waterMarkUrl?: string
  /** The tenant group, and the right to edit files online. */
  groupCode?: string
  permission?: unknown
  [session: `vlt_a01_${string}`]: string | undefined
}

/** An account that signed in on this machine, by mobile number or e-mail address. */
export interface RememberedAccount {
  finalLoginTime: string
  photo: string
  name: string
  id: string
}
