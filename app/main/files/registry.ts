import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { RegistryValues } from '#constant/channels/files'
import { isWin } from '#main/platform'

const defaultNames = ['(默认)', '(Default)', '<NO NAME>']

/** "    name    REG_SZ    value": the default value's name depends on the system's language. */
export function parseValues(output: string): RegistryValues['values'] {
  const values: RegistryValues['values'] = {}
  for (const line of output.split(/\r?\n/)) {
    const [, name, type, text = ''] = /^ {4}(.*?) {4}(REG_\w+)(?: {4}(.*))?$/.exec(line) ?? []
    if (name === undefined || !type) continue
    const value = type === 'REG_DWORD' ? Number(text) : type === 'REG_MULTI_SZ' ? text.split('\\0') : text
    values[defaultNames.includes(name) ? '' : name] = { value, type }
  }
  return values
}

/** The values of a key of the Windows registry. */
export async function listRegistry(key: string): Promise<Record<string, RegistryValues>> {
  if (!isWin) throw new Error('there is no registry on this system')
  const { stdout } = await promisify(execFile)('reg', ['query', key], { windowsHide: true, timeout: 5000 })
  return { [key]: { values: parseValues(stdout) } }
}
