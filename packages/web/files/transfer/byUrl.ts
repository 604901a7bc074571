import { partPath } from '#constant/fileNames'
import { askShell } from '#common/shell'
import { FileDownloader } from './fileDownloader'
import { FileUploader } from './fileUploader'
import { type TransferTools, pageTools } from './tools'

interface UrlTransfer<Data extends object> {
  /** Comes back with everything that is told. */
  data: Data & { id?: string }
  headers?: Record<string, string>
  progress?: (data: Data & { id: string; loadedSize: number; percent: number }) => void
  success?: (data: Data & { id: string; res?: unknown }) => void
  error?: (data: Data & { id: string; e: Error }) => void
}

/** Tells how one transfer goes. What is returned stops it. */
function follow<Data extends object>(
  { data, progress, success, error }: UrlTransfer<Data>,
  run: (
    id: string,
    options: { signal: AbortSignal; onProgress: (loaded: number, total?: number) => void },
  ) => Promise<unknown>,
) {
  const stop = new AbortController()
  const known = { ...data, id: data.id ?? crypto.randomUUID() }
  const onProgress = (loadedSize: number, total = 0) =>
    progress?.({ ...known, loadedSize, percent: total && loadedSize / total })
  run(known.id, { signal: stop.signal, onProgress }).then(
    res => !stop.signal.aborted && success?.({ ...known, res }),
    (e: Error) => !stop.signal.aborted && error?.({ ...known, e }),
  )
  return () => stop.abort()
}

/** Fetches a file to `path`, past the list of transfers. An older one gives way: these are installers of known names. */
export const downloadByUrl = <Data extends { path: string }>(
  url: string,
  options: UrlTransfer<Data>,
  tools: TransferTools = pageTools,
) =>
  follow(options, async (fileId, running) => {
    const { path } = options.data
    try {
      return await new FileDownloader(tools).downloadFile(url, {
        data: { fileId, path },
        headers: options.headers,
        replaces: true,
        ...running,
      })
    } catch (error) {
      // nobody goes on with what has come
      await askShell('fs-rm', [partPath(path, fileId)]).catch(() => {})
      throw error
    }
  })

/** The same for whoever waits for the file. */
export const fetchFile = ({
  url,
  path,
  onProgress,
}: {
  url: string
  path: string
  onProgress?: (part: number) => void
}) =>
  new Promise<string>((success, error) =>
    downloadByUrl(url, {
      data: { path },
      progress: ({ percent }) => onProgress?.(percent),
      success: () => success(path),
      error: ({ e }) => error(e),
    }),
  )

/** Sends a body, past the list of transfers. */
export const uploadByUrl = <Data extends object>(
  url: string,
  body: Blob | FormData,
  options: UrlTransfer<Data>,
) =>
  follow(options, (_id, running) =>
    new FileUploader().uploadFile({ url, headers: options.headers }, body, running),
  )
