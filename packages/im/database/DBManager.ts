import { application } from './application'
import { digest } from './digest'
import { digital } from './digital'
import { file } from './file'
import { groupDBManager } from './groupDBManager'
import { message } from './message'
import { messageGroupDBManager } from './messageGroupDBManager'
import { notify } from './notify'
import { robot } from './robot'
import { roster } from './roster'
import { template } from './template'
import { todoMessage } from './todoMessage'
import { urgent } from './urgent'
import { createDbClient } from './dbClient'
import type { DatabaseHost } from './host'
import { createManager } from './manager'

/** All that pages read from and write to the signed-in member's database, by family. */
export type DBManager = ReturnType<typeof createDBManager>

export function createDBManager(host: DatabaseHost) {
  const dbClient = createDbClient(host)
  const manager = createManager(dbClient)
  const tools = { ...host, dbClient, manager }
  return {
    application: application(tools),
    digest: digest(tools),
    digital: digital(tools),
    file: file(tools),
    groupDBManager: groupDBManager(tools),
    manager,
    message: message(tools),
    messageGroupDBManager: messageGroupDBManager(tools),
    notify: notify(tools),
    robot: robot(tools),
    roster: roster(tools),
    template: template(tools),
    todoMessage: todoMessage(tools),
    urgent: urgent(tools),
  }
}

/** The page's own one, from `connectDatabase` on. */
export let DBManager: DBManager

/** Called once by the page's entry, before its first view. */
export function connectDatabase(host: DatabaseHost) {
  DBManager = createDBManager(host)
  return DBManager
}
