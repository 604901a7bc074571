/*
 * Measures how smoothly the list scrolls from the newest message back to the oldest.
 */
import { report } from '../report'
import { busyMember } from './member'
import { scrollTo } from './scrolling'

// A busy member goes back through a long conversation.

const { page, openLongConversation, stop } = await busyMember()
await openLongConversation()
const { moving, standing, slow, stops, seconds } = await scrollTo(page, 'long-1', -200)
// With 1,000 moving frames, 5 slow ones give 0.5 %, within the bar of 1.
report('slow frames on the way back through 10,000 messages', (slow / moving) * 100, 1, '%')
console.log(
  `    ${Math.round(seconds)} s, ${moving} frames; ${stops} stops for a page, of ${standing} frames in all`,
)
await stop()
