/*
 * Gathers the route tables of this folder under one path prefix. Handlers with logic of their own
 * live in the imported tables; the small ones in `toolRoutes` return fixed or nearly fixed answers
 * and store nothing. The card routes arrive inside `groupRoutes`, so they aren't listed
 * separately.
 */
import { type Routes, portal } from '../../http/routes'
import { special } from '../../company/people'
import { agentRoutes } from './agents'
import { skillRoutes } from './assistantSkills'
import { categoryRoutes } from './categories'
import { favouriteRoutes } from './favourites'
import { followRoutes } from './follows'
import { groupRoutes } from './groups'
import { joinRoutes } from './joinRequests'
import { laterRoutes } from './later'
import { pageRoutes } from './pages'
import { robotRoutes } from './robots'
import { shortcutRoutes } from './shortcuts'

/**
 * The empty objects acknowledge a request without acting on it.
 */
const toolRoutes: Routes = {
  'POST /meeting/pc/received': () => ({}),
  'GET /avatarPlugin/pc/getAvatarPlusAllInOne': () => ({ imgpathMap: {}, memberMap: {} }),
  'POST /urgentMessage/pc/getList': call =>
    Object.fromEntries(call.texts('memberIdList').map(id => [id, true])),
  'GET /urgentMessage/pc/myself': call => {
    // `urgentFlag` is true for everybody, but the message and phone flags only for the one member
    // `special.urges`.
    const isPaidFor = call.member === special.urges
    return { urgentFlag: true, messageFlag: isPaidFor, phoneFlag: isPaidFor }
  },
  'GET /urgentMessage/pc/getSMSCount': () => ({ SMSCount: 5 }),
  'POST /urgentMessage/pc/sendSMS': () => ({}),
  'POST /urgentMessage/pc/sendPhone': () => ({}),
  'POST /reviewDigital/mobile/addReview': () => ({}),
}

/** Groups, agents and what members arrange around their conversations. */
export const link = portal(
  '/sorrel-ec-link',
  categoryRoutes,
  agentRoutes,
  groupRoutes,
  joinRoutes,
  favouriteRoutes,
  followRoutes,
  laterRoutes,
  pageRoutes,
  robotRoutes,
  shortcutRoutes,
  skillRoutes,
  toolRoutes,
)
