/*
 * Turns the client's dialog requests into calls of the host, which shows the windows. Filters and
 * start paths are brought into the form that the system's file dialogs take, and a closed message
 * box is turned into the caller's choice for cancelling.
 */
import { win32 } from 'node:path'
import type { Host } from '#runtime/desktop/host/host'
import type { FileDialog } from '#runtime/desktop/host/protocol'
import { isFolder } from '#runtime/desktop/isFolder'
import type { Dialogs, FileFilter } from '#runtime/types'

/** 'Images|*.png;*.jpg': a bar parts names and patterns, so that no name may hold one. */
export const filterOf = (filters: readonly FileFilter[] = []) =>
  filters
    .map(({ name, extensions }) => {
      const patterns = extensions.map(extension => `*.${extension}`).join(';')
      return `${name.replaceAll('|', '/')}|${patterns}`
    })
    .join('|')

/**
 * When it is no folder, 'C:\\a\\b.txt' gives folder 'C:\\a' and name 'b.txt'. A bare 'b.txt' has
 * the dirname '.', so the name goes alone and the dialog chooses the folder.
 */
async function startOf(path = ''): Promise<Pick<FileDialog, 'folder' | 'name'>> {
  if (await isFolder(path)) return { folder: path }
  const folder = win32.dirname(path)
  return { ...(folder !== '.' && { folder }), ...(path && { name: win32.basename(path) }) }
}

export function createDialogs(host: Host): Dialogs {
  return {
    open: async ({ title, defaultPath, filters, folders = false, multiple = false }) =>
      host.call('openFiles', {
        title,
        filter: filterOf(filters),
        ...(await startOf(defaultPath)),
        folders,
        multiple,
      }),
    save: async ({ title, defaultPath, filters }) =>
      host.call('saveFile', { title, filter: filterOf(filters), ...(await startOf(defaultPath)) }),
    async ask({ type = 'info', title = '', message, detail, buttons, default: preset = 0, cancelled = 0 }) {
      const text = detail ? `${message}\n\n${detail}` : message
      const labels = buttons.length ? buttons : ['OK']
      const pressed = await host.call('ask', { type, title, text, buttons: labels, preset })
      // The host answers -1 when the box was closed without a button.
      return pressed < 0 ? cancelled : pressed
    },
    askText: ({ message, text, isSecret = false, buttons }) =>
      host.call('askText', {
        type: 'question',
        title: '',
        text: message,
        value: text,
        isSecret,
        buttons,
        preset: 0,
      }),
  }
}
