import mime from 'mime/lite'
import type { GrowlRequest, LocalActions } from '#preload/localActionTypes'
import { readFile } from '#preload/fileStream'
import type { Paths } from '#preload/paths'
import { bytesOf, redraw } from '#preload/picture'
import type { Korvane, PageLogger } from '#preload/bridge'

interface Parts {
  invoke: Korvane['invoke']
  sendSync: Korvane['messaging']['sendSync']
  paths: Paths
  growl(request: GrowlRequest): void
  fileOf(path: string): Promise<File>
  logger: PageLogger
}

/** How the shell's work ended, so that an error of the page's own callback is not taken for a failure of it. */
async function outcome<Value>(work: Promise<Value>) {
  try {
    return { value: await work, error: null }
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) }
  }
}

/** What pages do with the user's computer. Only `Sync` ones hold up the page. */
export function createLocalActions({ invoke, sendSync, paths, growl, fileOf, logger }: Parts): LocalActions {
  const streamOf = (path: string) => () => fileOf(path)
  /** Nobody waits for these: a failure is the log's. */
  const logged = async (work: Promise<unknown>) => {
    const { error } = await outcome(work)
    if (error) logger.error('页面动作执行失败', { error })
  }

  /** A dialog that could not open counts as cancelled. */
  const chosen = async <Choice>(dialog: Promise<Choice>, cancelled: Choice) => {
    const { value = cancelled, error } = await outcome(dialog)
    if (error) logger.error('页面动作执行失败', { error })
    return { result: value }
  }

  async function makeFolder(record: { path: string }) {
    const { error } = await outcome(invoke('fs-mkdir', record.path, { recursive: true, mode: 0o777 }))
    const made = { state: 'complete', finishTime: Date.now(), percent: 1, folderStatus: 1 }
    Object.assign(record, error ? { state: 'exception' } : made)
  }

  return {
    'fs-exists': ({ path, callback }) => callback(sendSync('fs-existsSync', path)),
    'fs-existsSync': ({ path }) => sendSync('fs-existsSync', path),
    'fs-statSync': ({ path }) => {
      const { isFile, isDirectory, ...status } = sendSync('fs-statSync', path)
      return { ...status, isFile: () => isFile, isDirectory: () => isDirectory }
    },
    'fs-ensureFileSync': ({ path }) => sendSync('fs-ensureFileSync', path),
    'fs-readFileSync': ({ path, options }) =>
      sendSync('fs-readFileSync', path, typeof options === 'string' ? options : options?.encoding),
    'fs-readdirSync': ({ path }) => sendSync('fs-readdirSync', path),
    'fs-rm': ({ path }) => sendSync('fs-rm', [path].flat()),

    'fs-mkdir': async ({ path, options, callback }) => {
      const { error, value: existed = false } = await outcome(invoke('fs-mkdir', path, options))
      callback?.(error, path, existed)
    },
    'fs-writeFile': async ({ path, data, callback }) => {
      const { error } = await outcome(invoke('fs-writeFile', path, data))
      callback?.(error)
    },
    'fs-zip': async ({ output, level, directorys, files, close, error: fail }) => {
      const { error } = await outcome(invoke('fs-zip', { output, level, directorys, files }))
      if (error) fail?.(error)
      else close?.()
    },
    'extract-zip': async ({ path, options, success, error: fail }) => {
      const { error } = await outcome(invoke('extract-zip', path, options.dir))
      if (error) fail?.(error)
      else success?.()
    },
    'fs-file-chunk': ({ path, options }) => readFile(streamOf(path), options),
    'fs-createReadStream': ({ path, options, ...listeners }) => {
      const stream = readFile(streamOf(path), options)
      for (const event of ['open', 'end', 'close'] as const) {
        if (listeners[event]) stream.on(event, listeners[event])
      }
      if (listeners.data) stream.on('data', listeners.data)
      if (listeners.error) stream.on('error', listeners.error)
      return stream
    },
    'fs-unique-location': async ({ path, isReplace, callback }) => {
      const free = isReplace ? path : await invoke('fs-unique-location', path)
      callback(free, free.split(/[\\/]/).at(-1) ?? '')
    },
    'gen-empty-folder': async ({ folderList, success }) => {
      await Promise.all(folderList.map(makeFolder))
      if (folderList.length) success?.(folderList)
    },

    'mime-getType': ({ path }) => mime.getType(path) ?? undefined,
    'path-join': ({ paths: parts }) => paths.join(...parts),
    'path-resolve': ({ paths: parts }) => paths.resolve(...parts),
    'regedit-list': async ({ key, callback }) => {
      const { error, value } = await outcome(invoke('regedit-list', key))
      callback(error, value)
    },

    'dialog-showOpenDialog': async ({ callback, ...options }) =>
      callback(await chosen(invoke('dialog-showOpenDialog', options), { canceled: true, filePaths: [] })),
    'dialog-showSaveDialog': async ({ callback, ...options }) =>
      callback(await chosen(invoke('dialog-showSaveDialog', options), { filePath: '', dirname: '' })),
    'shell-openItem': data => logged(invoke('shell-openItem', data)),
    'shell-showItemInFolder': data => logged(invoke('shell-showItemInFolder', data)),
    'clipboard-writeText': data => logged(invoke('clipboard-writeText', data)),
    'clipboard-writeImage': ({ url }) => logged(invoke('clipboard-writeImage', bytesOf(url))),
    'transcoding-getImageDataUrl': async ({ src, isClipboard, scale, limit, success, error: fail }) => {
      const draw = async () => {
        // the shell does it by itself: a photograph would keep the page busy for seconds
        if (isClipboard && !scale && !limit && /^https?:/i.test(src)) {
          await invoke('clipboard-writeImage', src)
          return src
        }
        const picture = await redraw(src, { scale, limit })
        if (isClipboard) await invoke('clipboard-writeImage', bytesOf(picture))
        return picture
      }
      const { error, value: picture } = await outcome(draw())
      if (error) fail?.()
      else success?.(picture)
    },
    'notification-growl': request => {
      try {
        growl(request)
      } catch (error) {
        logger.error('通知 growl 处理失败', { error })
      }
    },
  }
}
