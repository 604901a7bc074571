export { connectDatabase, createDBManager, DBManager } from './DBManager'
export type { DatabaseHost } from './host'
export type { CompleteContent, InsertMessage } from './message'
export { escapeLike } from './statements'
