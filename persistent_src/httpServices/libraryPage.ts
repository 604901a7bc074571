import { isTrustedPage, tenantDataCenterUrl } from './domains'

/** The document library is a page of the file service. */
export const libraryPage = '/sorrel-ec-file/zul-wh/file/index.html'

/** Whether the address leads to a page of the library: whatever else the service has there may act when it is opened. */
export function isOfLibrary(address: string): boolean {
  if (!isTrustedPage(address)) return false
  const { pathname } = new URL('.', tenantDataCenterUrl(libraryPage))
  return new URL(address).pathname.startsWith(pathname)
}
