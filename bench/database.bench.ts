import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createDBService } from '#main/database/DBService'
import { channelMethods } from '#main/database/channels'
import type { Logger } from '#main/types'
import type { Invoke } from '#preload/signatures'
import { createDbClient } from '#im/database/dbClient'
import { report, time } from './report'

// The whole way from the pages' client to the file and back, but for the crossing between page and shell.

const silent = () => {}
const dbLogger: Logger = {
  debug: silent,
  info: silent,
  warn: console.warn,
  error: console.error,
  fatal: console.error,
}
const folder = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
const scriptFile = join(process.cwd(), 'dist/node/database.js')
const database = createDBService(1001, {
  folder,
  stage: 'production',
  scriptFile,
  dbLogger,
  isLogOpen: () => false,
})
await database.initialize()
const invoke = (channel: keyof typeof channelMethods, sql: string, ...args: unknown[]) =>
  database.execSql(channelMethods[channel], sql, ...args)
const dbClient = createDbClient({ invoke: invoke as Invoke })

let stored = 0
/** Messages of 200 conversations, a few hundred characters each. */
const messages = (count: number) =>
  Array.from({ length: count }, () => {
    const id = ++stored
    const text = `第 ${id} 条消息：${'明天上午十点开会，请准时参加。'.repeat(3)}`
    return {
      id: `2025-${id}`,
      type: 'groupchat',
      content: JSON.stringify({
        content: text,
        extend: '{"intelligent":{"sources":[]}}',
        font: '',
        size: 12,
      }),
      contentType: 2,
      oppositeId: `group${id % 200}`,
      matchText: text,
      ts: 1.7e12 + id * 1000,
      dateline: 1.7e12 + id * 1000,
      sessionVersion: Math.ceil(id / 200),
      sender: String(1000 + (id % 50)),
      senderId: `${1000 + (id % 50)}.zeq.drumlet`,
      packetId: `packet-${id}`,
      mucid: `group${id % 200}`,
      receiver: '1001',
      read: 1,
      isLargeText: 0,
      isVisible: '2',
      atMe: 0,
    }
  })

const page = (conversation: string, before: number) =>
  dbClient.all(
    `SELECT m.*, d.deleteMsg FROM newMessage m LEFT JOIN messageDelete d ON d.id = m.id
     WHERE m.oppositeId = @conversation AND m.sessionVersion < @before
     ORDER BY m.sessionVersion DESC LIMIT 50`,
    { conversation, before },
  )

while (stored < 490_000) await dbClient.insert({ tableName: 'newMessage', data: messages(10_000) })

await sleep(1000)
const waits: number[] = []
let reading = true
const reader = (async () => {
  for (let turn = 0; reading; turn++) {
    const begin = performance.now()
    await page(`group${turn % 200}`, 2000)
    waits.push(performance.now() - begin)
    await sleep(5)
  }
})()
const begin = performance.now()
let writing = 0
for (let batch = 1; batch <= 20; batch++) {
  const data = messages(500)
  writing += await time(() => dbClient.insert({ tableName: 'newMessage', data }), 1)
  await sleep(begin + batch * 50 - performance.now())
}
reading = false
await reader
report('writing the 10,000 messages of one second, in batches', writing, 1000)
report('the longest of the reads meanwhile', Math.max(...waits), 50)
report('a page of 50 out of 500,000 messages', await time(() => page('group77', 1500), 99), 5)

await database.terminate()
rmSync(folder, { recursive: true })
