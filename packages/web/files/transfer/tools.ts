import type { DownloadOrder, DownloadOutcome } from '#constant/channels/files'
import { type Clock, systemClock } from '#common/clock'
import { askShell, hearShell, openFile } from '#common/shell'

type Progress = { id: string; loaded: number; total?: number; version?: string }

/** What transfers need of the world around them. */
export interface TransferTools {
  clock: Clock
  isOnline: () => boolean
  /** One attempt of the shell to fetch a file. */
  download: (
    order: Omit<DownloadOrder, 'id'>,
    options: { signal: AbortSignal; onProgress: (progress: Progress) => void },
  ) => Promise<DownloadOutcome>
  /** The path, or one beside it when something has it already, or it is `taken`. */
  freePath: (path: string, taken: string[]) => Promise<string>
  /** A file of the disk; what is not read of it takes no memory. */
  fileOf: (path: string) => Promise<Blob>
}

const download: TransferTools['download'] = async (given, { signal, onProgress }) => {
  const id = crypto.randomUUID()
  const stop = () => void askShell('fs-download-stop', id)
  const end = hearShell({
    'fs-download-progress': progress => void (progress.id === id && onProgress(progress)),
  })
  signal.addEventListener('abort', stop)
  try {
    return signal.aborted ? { state: 'stopped' } : await askShell('fs-download', { ...given, id })
  } finally {
    signal.removeEventListener('abort', stop)
    end()
  }
}

export const pageTools: TransferTools = {
  clock: systemClock,
  isOnline: () => navigator.onLine,
  download,
  freePath: (...asked) => askShell('fs-unique-location', ...asked),
  fileOf: openFile,
}
