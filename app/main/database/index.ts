export { registerDatabaseChannels } from './channels'
export { createDBService, type DBServiceOptions } from './DBService'
export { resolveDatabaseAction } from './resolveDatabaseAction'
