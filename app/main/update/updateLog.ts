import { join } from 'node:path'
import { logLevels } from '#constant/logRecord'
import { LogFile } from '#main/logs/logFile'
import { createLogger } from '#main/logs/loggers'
import type { Logger } from '#main/types'

const limits = { bytes: 1_048_576, backups: 1 }

/** Everything that updates the client writes into one file, from whichever process. */
export const createUpdateLog = (folder: string): Logger =>
  createLogger(new LogFile(join(folder, 'update.log'), limits), () => logLevels.info)
