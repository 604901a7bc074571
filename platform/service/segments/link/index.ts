import { type Routes, portal } from '../../http/routes'
import { agentRoutes } from './agents'
import { categoryRoutes } from './categories'
import { followRoutes } from './follows'
import { groupRoutes } from './groups'
import { laterRoutes } from './later'
import { robotRoutes } from './robots'

const text = (value: string) => JSON.stringify({ zh_CN: value })

const command = (name: string, commands: object[]) => ({ name: text(name), instruction: commands })

const toolRoutes: Routes = {
  /** What "/" offers in the composer. */
  'GET /shortcut/pc/get': () => [
    command('会话', [
      {
        commandInstruction: text('搜索聊天记录'),
        pcAppType: 0,
        pcLink: 'drumlet://search',
        isInternal: 1,
        isCollaborative: 1,
        isSingleChat: 1,
        isShow: 1,
      },
    ]),
  ],
  'POST /favorite/pc/add': call => {
    call.backend.records.add(call.member, 'favorite', { ...call.fields, ts: call.backend.now() })
    return {}
  },
  'POST /meeting/pc/received': () => ({}),
  'GET /avatarPlugin/pc/getAvatarPlusAllInOne': () => ({ imgpathMap: {}, memberMap: {} }),
  'POST /urgentMessage/pc/getList': call =>
    Object.fromEntries(call.texts('memberIdList').map(id => [id, true])),
  'GET /urgentMessage/pc/myself': () => ({ urgentFlag: true, messageFlag: false, phoneFlag: false }),
}

/** Groups, agents and what members arrange around their conversations. */
export const link = portal(
  '/sorrel-ec-link',
  categoryRoutes,
  agentRoutes,
  groupRoutes,
  followRoutes,
  laterRoutes,
  robotRoutes,
  toolRoutes,
)
