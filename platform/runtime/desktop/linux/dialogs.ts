import { statSync } from 'node:fs'
import { resolve } from 'node:path'
import { runTool } from '#runtime/desktop/runTool'
import { RuntimeError } from '#runtime/errors'
import type { Dialogs, FileFilter } from '#runtime/types'

/** Between paths: no path holds it. */
const separator = '\u{1F}'

/** Where the session knows ASCII alone, the tool would refuse every other letter. */
export function localeFor({ LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv): Record<string, string> {
  return /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '') ? {} : { LC_ALL: 'C.UTF-8' }
}

async function zenity(args: string[]) {
  try {
    return await runTool('zenity', args, { env: localeFor(process.env) })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    throw new RuntimeError('NotSupported', 'dialogs need the program zenity', { cause: error })
  }
}

/** Letters of both cases: 'jpg' stands for '*.[jJ][pP][gG]'. */
const pattern = (extension: string) =>
  extension === '*'
    ? '*'
    : `*.${extension.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`

const filterArguments = (filters: FileFilter[] = []) =>
  filters.map(
    ({ name, extensions }) =>
      `--file-filter=${name.replaceAll('|', '/')} | ${extensions.map(pattern).join(' ')}`,
  )

/** A bare name lies in the home folder. Without a slash at its end, a folder would be shown from outside. */
function startArguments(path: string | undefined, home: string) {
  if (!path) return []
  const start = resolve(home, path)
  const isFolder = path.endsWith('/') || statSync(start, { throwIfNoEntry: false })?.isDirectory()
  return [`--filename=${start}${isFolder ? '/' : ''}`]
}

/** Else the program's own name stands there. */
const titleArguments = (title = 'Korvane') => [`--title=${title}`]

export function createDialogs(home: string): Dialogs {
  const choose = async (args: string[]) => {
    const { code, stdout, stderr } = await zenity(['--file-selection', ...args])
    if (code > 1) throw new Error(`the file dialog failed: ${stderr.trim()}`)
    return code === 0 ? stdout.replace(/\n$/, '').split(separator).filter(Boolean) : []
  }
  return {
    open: ({ title, defaultPath, filters, folders, multiple }) =>
      choose([
        ...titleArguments(title),
        ...startArguments(defaultPath, home),
        ...(folders ? ['--directory'] : filterArguments(filters)),
        ...(multiple ? ['--multiple', `--separator=${separator}`] : []),
      ]),
    async save({ title, defaultPath, filters }) {
      const args = [
        ...titleArguments(title),
        ...startArguments(defaultPath, home),
        ...filterArguments(filters),
      ]
      return (await choose(['--save', '--confirm-overwrite', ...args]))[0] ?? ''
    },
    async ask({ type = 'info', title, message, detail, buttons, cancelled = 0 }) {
      const labels = buttons.length ? buttons : ['OK']
      const text = detail ? `${message}\n\n${detail}` : message
      // A question's own two buttons would have an order of their own, so all buttons are extra ones.
      const { code, stdout } = await zenity([
        '--question',
        '--switch',
        '--no-markup',
        `--icon-name=dialog-${type === 'info' ? 'information' : type}`,
        `--text=${text}`,
        ...titleArguments(title),
        ...labels.toReversed().map(label => `--extra-button=${label}`),
      ])
      const pressed = labels.indexOf(stdout.replace(/\n$/, ''))
      if (code > 1 && pressed < 0) throw new Error('the message box failed')
      return pressed < 0 ? cancelled : pressed
    },
  }
}
