import { report, within } from '../report'
import { busyMember } from './member'
import { longLength } from './profile'
import { scrollTo } from './scrolling'
import { PER_SECOND, prepareFlood, typing } from './typing'

// A busy member writes in a long conversation, first in peace and then for the five seconds of a flood.

const { service, page, longId, openLongConversation, stop } = await busyMember()

// at the end, with as many rows as the list ever has
await openLongConversation()
await scrollTo(page, `long-${longLength - 150}`, -200)
await page.$eval('.message-scroll', list => (list.scrollTop = list.scrollHeight))
report('from a key to its character, 99 of 100', within(99, await typing(page, 200)), 50)

const count = 5 * PER_SECOND
function reportFlood(
  what: string,
  { sending, storing, lost }: Record<'sending' | 'storing' | 'lost', number>,
) {
  report(what, (storing / count) * 10_000, 1000)
  report('not stored', lost, 0, 'messages')
  console.log(
    `    all ${count} were sent in ${Math.round(sending)} ms, and stored in ${Math.round(storing)} ms`,
  )
}

const flood = await prepareFlood(service, page, { name: 'seen', openId: longId, count })
const [times, outcome] = await Promise.all([typing(page, 110), flood()])
report('the same while 12,000 messages a second come in', within(99, times), 50)
reportFlood('storing 10,000 of these', outcome)

// now each message asks for a notice
await page.evaluate(() => korvane.invoke('win-hide'))
const unseen = await prepareFlood(service, page, { name: 'unseen', openId: longId, count })
reportFlood('the same with the window hidden', await unseen())
await stop()
