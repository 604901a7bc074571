/*
 * Reads and writes registry values by running the system's `reg` command and taking apart the
 * table it prints. A read sends two queries at once, for the key and for the system's code pages,
 * since the bytes of the first answer can be turned into text only with the page named in the
 * second. Writing and removing go through the same runner, so a failing or slow command rejects in
 * every case.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { RegistryValues } from '#constant/channels/files'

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

async function ask(...words: string[]) {
  const options = { windowsHide: true, timeout: 5000, encoding: 'buffer' } as const
  return (await run('reg', words, options)).stdout
}

/** In the system's language: "(默认)", "(預設值)". */
const isDefault = (name: string) => /^\(.+\)$|^<NO NAME>$/.test(name)

/** "    name    REG_SZ    value" */
export function parseValues(output: string): RegistryValues['values'] {
  const values: RegistryValues['values'] = {}
  for (const line of output.split(/\r?\n/)) {
    // Exactly four spaces part the columns, so the heading with the key's path is skipped, and a
    // missing last column gives ''.
    const [, name, type, text = ''] = /^ {4}(.*?) {4}(REG_\w+)(?: {4}(.*))?$/.exec(line) ?? []
    if (name === undefined || !type) continue
    const value = type === 'REG_DWORD' ? Number(text) : type === 'REG_MULTI_SZ' ? text.split('\\0') : text
    values[isDefault(name) ? '' : name] = { value, type }
  }
  return values
}

/** The values of a key, by name; '' is the key's own. */
export async function readKey(key: string): Promise<RegistryValues['values']> {
  const [answer, tables] = await Promise.all([ask('query', key), ask('query', codePages)])
  // Latin-1 suffices here: the name and the digits are ASCII, so they can be read before the page
  // is known.
  const { OEMCP } = parseValues(tables.toString('latin1'))
  return parseValues(decodeAnswer(answer, String(OEMCP?.value)))
}

const named = (name: string) => (name ? ['/v', name] : ['/ve'])

export const writeValue = (key: string, name: string, value: string) =>
  ask('add', key, ...named(name), '/t', 'REG_SZ', '/d', value, '/f')
export const removeValue = (key: string, name: string) => ask('delete', key, ...named(name), '/f')
