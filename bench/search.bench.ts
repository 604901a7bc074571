/*
 * Fills a message database with 500,000 messages, then times searches and page reads on it. Each
 * query checks how many rows it got, so a quick but wrong answer does not pass for a good time.
 */
import { messageSource, openMessageDatabase } from './messageDatabase'
import { report, time } from './report'

const { database, close } = await openMessageDatabase()
const { message } = database
const messages = messageSource()
// Fifty batches of 10,000, each awaited before the next is made.
for (let stored = 0; stored < 500_000; stored += 10_000) await message.insertMessage(messages(10_000))

const search = (matchText: string, expected: number) =>
  message.globalSearchMessage({
    matchText,
    contentType: [2, 4, 15, 17, 18, 128],
    success({ result }) {
      if (result.length !== expected) throw new Error(`${result.length} hits for ${matchText}`)
    },
  })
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

report('first results for a frequent word', await time(() => search('会议室', 200)), 50)
report('a word that does not occur', await time(() => search('不存在', 0)), 300)
report('the same in Latin letters', await time(() => search('nowhere', 0)), 300)
let endVersion = 2000
// Each call asks for a different range: the first reads versions 1935 to 1985, the second 1920 to
// 1970.
report('a page of 50 messages', await time(() => page((endVersion -= 15)), 99), 5)

await close()
