export { connectDatabase, createDBManager, DBManager } from './DBManager'
export type { DatabaseHost } from './host'
export { escapeLike } from './statements'
