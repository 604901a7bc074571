import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { RegistryValues } from '#constant/channels/files'
import { isWin } from '#main/platform'

const run = promisify(execFile)
const codePages = 'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Nls\\CodePage'
/** The letters in which the system's tools write, by the number of their table. */
const letters: Record<string, string> = {
  866: 'ibm866',
  932: 'shift_jis',
  936: 'gbk',
  949: 'euc-kr',
  950: 'big5',
  65001: 'utf-8',
}
export const decodeAnswer = (bytes: Uint8Array, codePage: string): string =>
  new TextDecoder(letters[codePage] ?? 'windows-1252').decode(bytes)

async function ask(key: string) {
  const options = { windowsHide: true, timeout: 5000, encoding: 'buffer' } as const
  return (await run('reg', ['query', key], options)).stdout
}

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
  const [answer, tables] = await Promise.all([ask(key), ask(codePages)])
  const { OEMCP } = parseValues(tables.toString('latin1'))
  return { [key]: { values: parseValues(decodeAnswer(answer, String(OEMCP?.value))) } }
}
