import meeting from './meeting.svg'
import schedule from './schedule.svg'
import searchPerson from './searchPerson.svg'
import signIn from './signIn.svg'
import weather from './weather.svg'

/** What topics of help are about. */
const pictures: Readonly<Record<string, string>> = { schedule, searchPerson, signIn, meeting, weather }

/** The picture of a topic. Some addresses of the service mean one that comes with the page. */
export function helpIconOf(address: string): string {
  const [, name = ''] = /\/img\/(.*?).png/.exec(address) ?? []
  return Object.hasOwn(pictures, name) ? pictures[name]! : address
}
