import { AppCache } from './appCache'
import { createLauncher } from './clientLauncher'
import { openErpClient, openErpPortal } from './erpServer'

/** By `tqeId`: what has no page in the client, but starts beside it. */
const programs = new Map<string, () => Promise<void>>([
  ['1301', () => createLauncher().open()],
  ['1302', openErpClient],
  ['1303', openErpPortal],
])

/** What starts the application, if it is a program of its own. */
export const programOf = (serviceCode: string) => programs.get(AppCache.get(serviceCode)?.tqeId ?? '')
