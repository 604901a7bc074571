import { serverMark } from '#common/appConfig'
import { storedValues } from '#common/storage'

/**
 * Where services of an earlier run were. What one server told of its addresses is nothing for another, which would
 * never get the requests that are meant for it.
 */
export function storedDomains() {
  const [server, known] = [serverMark(), storedValues.server()]
  if (server && known !== server) {
    if (known) for (const forget of [storedValues.apiDomains, storedValues.appDomains]) forget(undefined)
    storedValues.server(server)
  }
  return server || !known
    ? { apiDomains: storedValues.apiDomains(), appDomains: storedValues.appDomains() }
    : {}
}
