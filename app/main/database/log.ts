export type DatabaseLogLevel = 'debug' | 'info' | 'error'

/** Takes any number of texts, records and errors, in order. */
export type DatabaseLog = Record<DatabaseLogLevel, (...parts: unknown[]) => void>
