import { parentPort } from 'node:worker_threads'
import { createDataBaseService } from './DataBaseService'
import type { RequestMessage } from './messages'

const { KORVANE_DB_PATH = '', KORVANE_DB_NAME = '', DataBase_Log } = process.env
const shell = parentPort!

const service = createDataBaseService({
  folder: KORVANE_DB_PATH,
  name: KORVANE_DB_NAME,
  dbLog: DataBase_Log === '1',
  post: message => shell.postMessage(message),
})
shell.on('message', (message: RequestMessage) => service.serve(message))
process.on('exit', service.close)
