/*
 * Lets two sides exchange messages over a disturbed network, then compares what was written,
 * stored and heard. The bars are 0, so a single bad message misses them.
 */
import { soak } from '#im/client/testing/soak'
import { report } from './report'

const { written, sides, disturbed } = await soak({ seconds: 600, seed: 7 })
const [one = [], other = []] = sides.map(({ stored }) => stored.map(({ id }) => id))
const doubled = sides.map(({ heard }) => heard.length - new Set(heard).size)

console.log(`  ${written.length} messages through ${disturbed} disturbances of the network`)
report('lost', written.filter(id => !one.includes(id) || !other.includes(id)).length, 0, 'messages')
report('heard twice', Math.max(...doubled), 0, 'messages')
// Places are compared by index, so one message absent early in a list also displaces those after
// it.
report(
  'in another place on the other side',
  one.filter((id, place) => other[place] !== id).length,
  0,
  'messages',
)
