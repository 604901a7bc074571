/** What a failure says that lies in the network. */
const networkErrorPattern =
  /net::ERR_|ETIMEDOUT|ESOCKETTIMEDOUT|ECONNRESET|ECONNREFUSED|ECONNABORTED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ENETDOWN|EPIPE|socket hang up/i

export const isNetworkError = (message: unknown): boolean => networkErrorPattern.test(String(message))
