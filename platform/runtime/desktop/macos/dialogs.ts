/*
 * Shows the system's dialogs through AppleScript. The script functions turn options into the lines
 * of a script, and createDialogs runs these and reads the printed text back into an answer. A
 * dialog that was cancelled yields no text, which becomes an empty list, an empty path or the
 * index given as cancelled; other failures reject.
 */
import { existsSync } from 'node:fs'
import { basename, dirname, isAbsolute } from 'node:path'
import { isFolder } from '#runtime/desktop/isFolder'
import { list, quoted, runScript } from '#runtime/desktop/macos/script'
import type { runTool } from '#runtime/desktop/runTool'
import type { Dialogs, FileFilter } from '#runtime/types'

/**
 * Without this the dialog could open behind the windows of the program in use.
 */
const toFront = 'tell current application to activate'
const promptOf = (title = '') => (title ? ` with prompt ${quoted(title)}` : '')

/** The system refuses to begin in a folder that is not there. */
const startIn = (folder: string) =>
  isAbsolute(folder) && existsSync(folder) ? ` default location (POSIX file ${quoted(folder)})` : ''

/** All kinds together: these dialogs offer no choice between them. */
function typesOf(filters: readonly FileFilter[] = []) {
  // One filter with * lifts the limit for all of them: png and * together add no clause.
  const extensions = filters.flatMap(filter => filter.extensions)
  return extensions.length && !extensions.includes('*') ? ` of type ${list(extensions)}` : ''
}

/**
 * The cast to a list lets the loop treat one chosen path like several. A sign follows each path,
 * so names with spaces or line breaks come through whole.
 */
export async function openScript({
  title,
  defaultPath = '',
  filters,
  folders,
  multiple,
}: Parameters<Dialogs['open']>[0]) {
  // A path to a file begins in its folder, /a/b.txt in /a. For an empty path dirname gives '.',
  // which startIn drops because it is not absolute.
  const folder = (await isFolder(defaultPath)) ? defaultPath : dirname(defaultPath)
  const several = multiple ? ' with multiple selections allowed' : ''
  const kind = folders ? 'folder' : 'file'
  const choice = `choose ${kind}${promptOf(title)}${folders ? '' : typesOf(filters)}${startIn(folder)}${several}`
  return [
    toFront,
    `set chosen to (${choice}) as list`,
    'set paths to ""',
    'repeat with each in chosen',
    // No path holds this sign.
    'set paths to paths & POSIX path of each & (character id 31)',
    'end repeat',
    'paths',
  ]
}

/**
 * A folder only sets the place to begin, while a file also proposes its name: /tmp/a.txt begins in
 * /tmp with a.txt. If the folder is gone, the name alone remains.
 */
export async function saveScript({ title, defaultPath = '' }: Parameters<Dialogs['save']>[0]) {
  const isInside = await isFolder(defaultPath)
  const name = isInside || !defaultPath ? '' : ` default name ${quoted(basename(defaultPath))}`
  const folder = startIn(isInside ? defaultPath : dirname(defaultPath))
  return [toFront, `POSIX path of (choose file name${promptOf(title)}${name}${folder})`]
}

const icons = { info: 'note', question: 'note', warning: 'caution', error: 'stop' }
/**
 * AppleScript's display dialog accepts no more than three buttons.
 */
const mostButtons = 3

/** More buttons than the system's boxes have become a list to choose from. */
export function askScript({
  type = 'info',
  title = '',
  message,
  detail,
  buttons,
  default: preset = 0,
}: Parameters<Dialogs['ask']>[0]) {
  const text = quoted(detail ? `${message}\n\n${detail}` : message)
  const named = title ? ` with title ${quoted(title)}` : ''
  // A cancelled list answers false instead of failing. The script raises -128 itself, the number
  // of a cancelled dialog, so that ask sees both in the same way.
  if (buttons.length > mostButtons) {
    return [
      toFront,
      `set chosen to choose from list ${list(buttons)} with prompt ${text}${named}`,
      'if chosen is false then error number -128',
      'item 1 of chosen',
    ]
  }
  // The system puts the last one where others have the first.
  const shown = `buttons ${list(buttons.toReversed())} default button ${buttons.length - preset}`
  // The default button is counted from 1 in the reversed row: of three buttons with preset 0 it is
  // 3 - 0 = 3, the last one shown, which is buttons[0].
  return [toFront, `button returned of (display dialog ${text}${named} ${shown} with icon ${icons[type]})`]
}

/** The pressed button and the text, with a sign between them that no button holds. */
export function askTextScript({ message, text, isSecret, buttons }: Parameters<Dialogs['askText']>[0]) {
  const shown = `buttons ${list(buttons.toReversed())} default button ${buttons.length}`
  return [
    toFront,
    `set reply to display dialog ${quoted(message)} default answer ${quoted(text)}${isSecret ? ' with hidden answer' : ''} ${shown} with icon note`,
    '(button returned of reply) & (character id 31) & (text returned of reply)',
  ]
}

export function createDialogs(run: typeof runTool): Dialogs {
  return {
    async open(options) {
      const paths = await runScript(run, await openScript(options))
      // The sign after the last path leaves an empty piece at the end, which the filter drops.
      return (paths ?? '').split('\u{1F}').filter(Boolean)
    },
    save: async options => (await runScript(run, await saveScript(options))) ?? '',
    async ask({ buttons, cancelled = 0, ...options }) {
      const labels = buttons.length ? buttons : ['OK']
      // The script answers with a label, so the index has to be looked up; of two equal labels the
      // first is told. No answer gives -1 and so the caller's cancelled.
      const pressed = labels.indexOf((await runScript(run, askScript({ ...options, buttons: labels }))) ?? '')
      return pressed < 0 ? cancelled : pressed
    },
    async askText(options) {
      // Only the first sign parts the button from the text. Later ones were typed by the user and
      // are put back by the join.
      const [button = '', ...text] = ((await runScript(run, askTextScript(options))) ?? '').split('\u{1F}')
      return { pressed: options.buttons.indexOf(button), text: text.join('\u{1F}') }
    },
  }
}
