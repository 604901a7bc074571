import { configuredHost } from '#common/appConfig'

const isAt = (url: string, address: string) =>
  URL.canParse(url) && URL.canParse(address) && new URL(url).origin === new URL(address).origin

/** Nobody has answered there in this run. */
const doubtful = new Set<string>()
/** The server of the client's settings is asked in their place. */
const avoided = new Set<string>()

/**
 * The service may have left an address of an earlier run since. One that does not answer takes turns with the server that
 * the client is set up for, or else nobody could sign in and learn the new ones.
 */
export const earlierAddresses = {
  doubt(address = '') {
    if (address && !isAt(address, configuredHost())) doubtful.add(address)
  },

  /** The service has just named it. */
  trust(address = '') {
    doubtful.delete(address)
    avoided.delete(address)
  },

  inUse: <Address extends string | undefined>(address: Address): Address | string =>
    address && avoided.has(address) ? configuredHost() : address,

  /** What came of a request; without a status there was no answer. */
  learn(url: string, status = 0) {
    // without a network nobody answers
    if (!doubtful.size || globalThis.navigator?.onLine === false) return
    if (avoided.size && isAt(url, configuredHost())) {
      // it does not do the other one's work
      if (!status || status === 404 || status >= 500) avoided.clear()
      return
    }
    for (const address of doubtful) {
      if (!isAt(url, address)) continue
      if (status) earlierAddresses.trust(address)
      else avoided.add(address)
    }
  },
}
