import { isTrustedPage } from '#http'

/** Whether a page may have the window that it wants: for a click of the user, and those of the service at any time. */
export const isAsked = ({ byUser, referrer = '' }: { byUser?: boolean; referrer?: string }): boolean =>
  byUser !== false || isTrustedPage(referrer)
