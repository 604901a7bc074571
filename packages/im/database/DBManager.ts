import { application } from './application'
import { digest } from './digest'
import { digital } from './digital'
import { file } from './file'
import { groupDBManager } from './groupDBManager'
import { message } from './message'
import { messageGroupDBManager } from './messageGroupDBManager'
import { notify } from './notify'
import { recentUse } from './recentUse'
import { robot } from './robot'
import { roster } from './roster'
import { template } from './template'
import { todoMessage } from './todoMessage'
import { urgent } from './urgent'
import { createDbClient } from './dbClient'
import type { DatabaseHost, DatabaseTools } from './host'
import { createManager } from './manager'

/** All that pages read from and write to the signed-in member's database, by family. */
export type DBManager = ReturnType<typeof createDBManager>

export const createDBManager = (host: DatabaseHost) => families(createTools(host))

/** For a page that only looks up what the main one has stored. */
export function createDBReader(host: Pick<DatabaseHost, 'invoke'>) {
  const dbClient = createDbClient(host)
  const manager = createManager(dbClient)
  return { manager, template: template({ dbClient, manager }) }
}

function createTools(host: DatabaseHost): DatabaseTools {
  const dbClient = createDbClient(host)
  return { ...host, dbClient, manager: createManager(dbClient) }
}

function families(tools: DatabaseTools) {
  return {
    application: application(tools),
    digest: digest(tools),
    digital: digital(tools),
    file: file(tools),
    groupDBManager: groupDBManager(tools),
    manager: tools.manager,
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

/** The page's own ones, from `connectDatabase` on. */
export let DBManager: DBManager
export let recentUseDao: ReturnType<typeof recentUse>

/** Called once by the page's entry, before its first view. */
export function connectDatabase(host: DatabaseHost) {
  const tools = createTools(host)
  DBManager = families(tools)
  recentUseDao = recentUse(tools)
  return DBManager
}
