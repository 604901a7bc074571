/*
 * Fills a database with 500,000 messages and measures searches and pages of one chat, first alone,
 * then while a search or a stream of new messages keeps the database busy. Under such load the
 * longest wait for a page counts, not the middle one. At the end it closes its own access and
 * starts the client on the same profile, to time the page query from a window.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { startClient } from '../e2e/client'
import { messageSource, openMessageDatabase } from './messageDatabase'
import { report, time } from './report'

const { database, profile, close, remove } = await openMessageDatabase()
const { message } = database
const messages = messageSource()
for (let stored = 0; stored < 500_000; stored += 10_000) await message.insertMessage(messages(10_000))

const search = (matchText: string, expected: number) =>
  message.globalSearchMessage({
    matchText,
    contentType: [2, 4, 15, 17, 18, 128],
    success({ result }) {
      if (result.length !== expected) throw new Error(`${result.length} hits for ${matchText}`)
    },
  })
/** As the client looks: part by part, so that a chat may open in between. */
async function searchByParts(matchText: string) {
  // The empty cursor adds nothing to the first request. Each answer then says where the next part
  // begins, until hasMore is false.
  let cursor = {}
  for (let hasMore = true; hasMore;) {
    await message.globalSearchMessage({
      matchText,
      contentType: [2, 4, 15, 17, 18, 128],
      scope: 50_000,
      ...cursor,
      success({ pageInfo }) {
        hasMore = pageInfo.hasMore
        cursor = { cursorTs: pageInfo.nextCursorTs, cursorId: pageInfo.nextCursorId }
      },
    })
  }
}
const page = (endVersion: number) =>
  message.getMessageList({
    id: 'group77',
    startVersion: endVersion - 50,
    endVersion,
    size: 50,
    success(rows) {
      if (rows.length !== 50) throw new Error(`${rows.length} messages on the page`)
    },
  })
let endVersion = 2000
/**
 * Each call goes five versions back, the first to 1995, so no page is asked for twice. Versions
 * start at 1, so a page that ended below 50 could not be full and would throw.
 */
const nextPage = () => page((endVersion -= 5))

report('first results for a frequent word', await time(() => search('会议室', 200)), 50)
report('a word that does not occur', await time(() => search('不存在', 0)), 300)
report('the same in Latin letters', await time(() => search('nowhere', 0)), 300)
report('a page of 50 out of 500,000 messages', await time(nextPage, 99), 5)

let searching = true
/**
 * The flag falls when the search fails too; otherwise the loop below would not end.
 */
const looking = searchByParts('不存在').finally(() => (searching = false))
let longestWait = 0
while (searching) longestWait = Math.max(longestWait, await time(nextPage, 1))
await looking
report('the same while a word is looked for that does not occur', longestWait, 50)

await sleep(1000)
let receiving = true
const pages = (async () => {
  let longest = 0
  for (; receiving; await sleep(10)) longest = Math.max(longest, await time(nextPage, 1))
  return longest
})()
let writing = 0
const begin = performance.now()
for (let batch = 1; batch <= 20; batch++) {
  const received = messages(500)
  writing += await time(() => message.insertMessage(received), 1)
  // Sleeps until a fixed point on the clock: if batch 3 is stored 130 ms after the beginning, it
  // waits 20 more, until 150. The time of an insert thus does not stretch the second.
  await sleep(begin + batch * 50 - performance.now())
}
// Must come before pages is awaited, as that promise settles only once the flag is down.
receiving = false
report('storing the 10,000 messages of one second', writing, 1000)
report('the longest wait for a page meanwhile', await pages, 50)
await close()

const client = await startClient({ profile })
const window = await client.page('index.html')
const times = await window.evaluate(async () => {
  await korvane.invoke('korvane.setContext', { userInfo: { member_id: 1001 } })
  const found: number[] = []
  for (let version = 2000; version > 1000; version -= 5) {
    const start = performance.now()
    const sql = `SELECT * FROM newMessage WHERE oppositeId = 'group77' AND sessionVersion <= ?
      ORDER BY sessionVersion DESC LIMIT 50`
    const rows = await korvane.invoke('db.all', sql, version)
    found.push(performance.now() - start)
    if (rows?.length !== 50) throw new Error(`${rows?.length} messages on the page`)
  }
  return found.sort((a, b) => a - b)
})
report('a page of 50 messages, from a window of the client', times[100]!, 5)
await client.stop()
remove()
