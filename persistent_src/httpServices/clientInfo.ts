import { askShell } from '#common/shell'
import { type ClientInfo, storedValues } from '#common/storage'

const longest = 50
const short = (text = '') => text.slice(0, longest)

/** The computer as sign-in and uploads name it. Found out once; afterwards the stored record answers. */
export async function getClientInfo(invoke = askShell): Promise<ClientInfo> {
  const found = storedValues.clientInfo() ?? (await invoke('get-client-info').catch(() => undefined))
  // another caller may have made up the missing address meanwhile
  const info = storedValues.clientInfo() ?? { ...found, mac: found?.mac || crypto.randomUUID() }
  if (found) storedValues.clientInfo(info as ClientInfo)
  return {
    ...info,
    hostname: short(info.hostname),
    osversion: short(info.osversion),
    osname: short(info.osname),
  }
}
