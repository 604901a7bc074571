import { AppCache } from './appCache'

const erp = () => import('./erpServer')

/** By `tqeId`: what has no page in the client, but starts beside it. */
const programs = new Map<string, () => Promise<void>>([
  ['1301', async () => (await import('./clientLauncher')).createLauncher().open()],
  ['1302', async () => (await erp()).openErpClient()],
  ['1303', async () => (await erp()).openErpPortal()],
])

/** What starts the application, if it is a program of its own. */
export const programOf = (serviceCode: string) => programs.get(AppCache.get(serviceCode)?.tqeId ?? '')
