import { resolve } from 'node:path'
import { isFolder } from '#runtime/desktop/isFolder'
import { standBefore } from '#runtime/desktop/linux/modal'
import { LinuxWindow } from '#runtime/desktop/linux/window'
import type { XServer } from '#runtime/desktop/linux/xserver'
import { runTool } from '#runtime/desktop/runTool'
import { localeFor } from '#runtime/desktop/systemLocale'
import { RuntimeError } from '#runtime/errors'
import type { Dialogs, FileFilter, Window } from '#runtime/types'
import type { ShownWindow } from '#runtime/windows/window'

/** Between paths: no path holds it. */
const separator = '\u{1F}'

/** A failure of the tool ends with 1, as would a press on its buttons. */
const codes = { pressed: 0, cancelled: 10, closed: 11 }
const codesFor = { ZENITY_CANCEL: String(codes.cancelled), ZENITY_ESC: String(codes.closed) }
/** Like the client's windows: a dialog of a Wayland session's own kind could not be kept in front of them. */
const likeWindows = { GDK_BACKEND: 'x11' }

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
async function startArguments(path: string | undefined, home: string) {
  if (!path) return []
  const start = resolve(home, path)
  return [`--filename=${start}${path.endsWith('/') || (await isFolder(start)) ? '/' : ''}`]
}

/** Else the program's own name stands there. */
const titleArguments = (title = 'Korvane') => [`--title=${title}`]

/** The first button answers Enter, unless the second does. All stand in the desktop's order, from the right. */
function buttonArguments([first = 'OK', second, ...others]: readonly string[], preset: number) {
  if (!second) return ['--info', `--ok-label=${first}`]
  return [
    '--question',
    `--ok-label=${first}`,
    `--cancel-label=${second}`,
    ...(preset === 1 ? ['--default-cancel'] : []),
    ...others.toReversed().map(label => `--extra-button=${label}`),
  ]
}

const linesOf = (text: string) => text.match(/.{1,40}(?:\s+|$)|.{40}/gu) ?? ['']

/** The label of a field breaks no lines; an underscore stands for a key's, a backslash for another sign's beginning. */
const labelArgument = (message: string) => {
  const lines = message.split('\n').flatMap(linesOf).join('\n')
  return `--text=${lines.replaceAll('\\', '\\\\').replaceAll('_', '__')}`
}

export function createDialogs(home: string, x: XServer): Dialogs {
  /** A dialog belongs to its window, unless nobody can see that. */
  async function zenity(args: string[], parent: Window | undefined) {
    const window = parent?.visible && parent.state !== 'minimized' && (parent as ShownWindow).native
    const isHeld = window instanceof LinuxWindow
    let letGo = () => {}
    let end = () => {}
    try {
      const { code, ...output } = await runTool('zenity', isHeld ? [...args, '--modal'] : args, {
        env: { ...localeFor(process.env), ...codesFor, ...likeWindows },
        started(pid) {
          if (isHeld) letGo = standBefore(x, window.id, pid)
          // Nobody waits for the answer to a client that has ended.
          process.once('exit', (end = () => process.kill(pid)))
        },
      })
      if (!Object.values(codes).includes(code)) throw new Error(`the dialog failed: ${output.stderr.trim()}`)
      return { code, answer: output.stdout.replace(/\n$/, '') }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
      throw new RuntimeError('NotSupported', 'dialogs need the program zenity', { cause: error })
    } finally {
      process.off('exit', end)
      letGo()
    }
  }

  const choose = async (args: string[], parent: Window | undefined) => {
    const { code, answer } = await zenity(['--file-selection', ...args], parent)
    return code === codes.pressed ? answer.split(separator).filter(Boolean) : []
  }
  return {
    open: async ({ title, defaultPath, filters, folders, multiple, parent }) =>
      choose(
        [
          ...titleArguments(title),
          ...(await startArguments(defaultPath, home)),
          ...(folders ? ['--directory'] : filterArguments(filters)),
          ...(multiple ? ['--multiple', `--separator=${separator}`] : []),
        ],
        parent,
      ),
    async save({ title, defaultPath, filters, parent }) {
      const args = [
        ...titleArguments(title),
        ...(await startArguments(defaultPath, home)),
        ...filterArguments(filters),
      ]
      return (await choose(['--save', '--confirm-overwrite', ...args], parent))[0] ?? ''
    },
    async ask({
      type = 'info',
      title,
      message,
      detail,
      buttons,
      default: preset = 0,
      cancelled = 0,
      parent,
    }) {
      const args = [
        ...buttonArguments(buttons, preset),
        '--no-markup',
        `--icon-name=dialog-${type === 'info' ? 'information' : type}`,
        `--text=${detail ? `${message}\n\n${detail}` : message}`,
        ...titleArguments(title),
      ]
      const { code, answer } = await zenity(args, parent)
      const pressed = answer ? buttons.indexOf(answer) : [codes.pressed, codes.cancelled].indexOf(code)
      return pressed < 0 ? cancelled : pressed
    },
    async askText({
      message,
      text,
      isSecret,
      buttons: [first = 'OK', second = 'Cancel', ...others],
      parent,
    }) {
      const args = [
        '--entry',
        `--ok-label=${first}`,
        `--cancel-label=${second}`,
        ...others.toReversed().map(label => `--extra-button=${label}`),
        labelArgument(message),
        `--entry-text=${text}`,
        ...(isSecret ? ['--hide-text'] : []),
        ...titleArguments(),
      ]
      const { code, answer } = await zenity(args, parent)
      if (code === codes.pressed) return { pressed: 0, text: answer }
      const other = others.indexOf(answer)
      return { pressed: other < 0 ? -1 : other + 2, text: '' }
    },
  }
}
