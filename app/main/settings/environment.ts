import { copyFile, mkdir, readFile } from 'node:fs/promises'
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errorText } from '#constant/errorText'
import { writeWhole } from '#main/files/writeWhole'
import type { Installation } from '#main/installation'
import type { DotEnvAnswer } from '#main/types'

interface Files {
  /** Comes with the installation. */
  given: string
  /** The user's, which wins. */
  own: string
}

const fileName = 'process.env'

export const environmentFiles = (
  { isPackaged, root }: Pick<Installation, 'isPackaged' | 'root'>,
  userData: string,
): Files =>
  isPackaged
    ? { given: join(root, fileName), own: join(userData, fileName) }
    : { given: join(process.cwd(), fileName), own: join(process.cwd(), fileName) }

/** Lines of `KEY=value`. */
export function parseEnvironment(text: string): Record<string, string> {
  const values: Record<string, string> = {}
  for (const line of text.split(/\r?\n/)) {
    const [, key, value = ''] = /^\s*([^#=\s][^=]*?)\s*=(.*)$/.exec(line) ?? []
    if (key) values[key] = value.trim().replace(/^(["'])(.*)\1$/, '$2')
  }
  return values
}

const read = (file: string) => (existsSync(file) ? parseEnvironment(readFileSync(file, 'utf8')) : {})

/** People write the name of their server as they know it: "im.example.com". */
function completeAddress(text: string) {
  const address = text.trim().replace(/\/+$/, '')
  return !address || /^\w+:\/\//.test(address) ? address : `https://${address}`
}

/** Puts the values of the files among the process's own, which they replace, and what the client itself knows. */
export function loadEnvironment(
  files: Files,
  installation: Pick<Installation, 'version' | 'buildVersion'>,
  logPath: string,
  env: NodeJS.ProcessEnv = process.env,
) {
  // It brings code, and pages can write the files: only who starts the client names it.
  const { KORVANE_LOCAL_SERVER: _stored, ...values } = { ...read(files.given), ...read(files.own) }
  Object.assign(env, values, {
    KORVANE_VERSION: installation.version,
    KORVANE_BUILD_VERSION: String(installation.buildVersion),
    KORVANE_USERDATA_PATH: logPath,
  })
  if (env.KORVANE_DOMAIN) env.KORVANE_DOMAIN = completeAddress(env.KORVANE_DOMAIN)
  // what names no stage is no test
  env.KORVANE_STAGE ||= 'production'
}

const pageValues = ['RESOURCES_PATH', 'LIGHT_APP_DEBUG_URL']

/** What pages may read of the environment. */
export const pageEnvironment = (env: NodeJS.ProcessEnv = process.env): Record<string, string> =>
  Object.fromEntries(
    Object.entries(env).filter(
      (entry): entry is [string, string] =>
        entry[1] !== undefined && (entry[0].startsWith('KORVANE_') || pageValues.includes(entry[0])),
    ),
  )

/** Writes values into the user's file. Each stays one line, whatever it holds. */
export async function updateDotEnv(
  { given, own }: Files,
  entries: { key: string; value: string }[],
): Promise<DotEnvAnswer> {
  try {
    if (!existsSync(own) && existsSync(given)) {
      await mkdir(dirname(own), { recursive: true })
      await copyFile(given, own)
    }
    const lines = existsSync(own) ? (await readFile(own, 'utf8')).split(/\r?\n/) : []
    while (lines.at(-1) === '') lines.pop()
    for (const { key, value } of entries) {
      if (!/^\w+$/.test(key)) throw new Error(`no name for a value: ${key}`)
      const line = `${key}=${String(value).replace(/[\r\n]+/g, '')}`
      const isKnown = lines.some(each => each.startsWith(`${key}=`))
      if (!isKnown) lines.push(line)
      lines.forEach((each, index) => {
        if (each.startsWith(`${key}=`)) lines[index] = line
      })
    }
    await writeWhole(own, `${lines.join('\n')}\n`)
    return { status: 'success' }
  } catch (error) {
    return { status: 'failed', path: own, e: errorText(error) }
  }
}
