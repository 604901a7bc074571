import { isServiceAddress } from '../../serviceAddress'

type Module = Record<string, unknown>

/** Code runs with all that the page may do: it comes from the service, or from packages that did. */
function mayRun(address: string) {
  const { origin, protocol } = new URL(address)
  return isServiceAddress(address) || (origin === location.origin && protocol === location.protocol)
}

const registered = new Map<string, Module>()

/** What is here already goes by a name. */
export const registerModule = (name: string, module: object) => void registered.set(name, module as Module)

export async function loadCode(address: string): Promise<Module> {
  const known = registered.get(address)
  if (known) return known
  if (!mayRun(address)) throw new Error(`no code of the service: ${new URL(address).host}`)
  const { publishForCards } = await import('../../container/publish')
  publishForCards()
  return import(/* @vite-ignore */ address) as Promise<Module>
}

export function loadCSS(address: string): void {
  if (!mayRun(address) || document.querySelector(`link[href="${CSS.escape(address)}"]`)) return
  const link = document.createElement('link')
  Object.assign(link, { rel: 'stylesheet', href: address })
  document.head.append(link)
}
