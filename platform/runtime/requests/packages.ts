import { fileURLToPath } from 'node:url'

/**
 * Where web views find the files of a package: a secure context that reaches services on plain http. The browser
 * itself refuses the port, so what the shell does not answer goes nowhere.
 */
export const packageOrigin = (name: string) => `http://${name}.localhost:9`

export const isPackageAddress = (address: string) => /^http:\/\/[^/]*\.localhost:9\//.test(address)

/** The file that an address of the package stands for. Encoded separators throw. */
export const fileOfPackage = (address: string) => fileURLToPath(`file://${new URL(address).pathname}`)
