import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'

const text = (zh_CN: string, en_US: string) => JSON.stringify({ zh_CN, en_US })

const group = { isInternal: 1, isCollaborative: 1, isSingleChat: 0 }
const everywhere = { ...group, isSingleChat: 1 }

const part = (name: string, english: string, pcLink: string, place: object, more: object = {}) => ({
  commandInstruction: text(name, english),
  pcAppType: 0,
  pcLink,
  isShow: 1,
  ...place,
  ...more,
})

/** What "/" offers in the composer. */
const commands = ({ backend }: Call) => {
  const icon = (name: string) => `${backend.url}/static/icons/${name}.svg`
  return [
    {
      name: text('会话', 'Chat'),
      logo: icon('message-circle'),
      instruction: [
        part('添加成员', 'Add members', 'drumlet://join', everywhere),
        part('搜索聊天记录', 'Search messages', 'drumlet://search', everywhere),
        part('群公告', 'Announcement', 'drumlet://groupNotice', group),
      ],
    },
    {
      name: text('任务', 'Tasks'),
      logo: icon('checkbox'),
      instruction: [
        part('新建任务', 'New task', 'drumlet://createTask', everywhere),
        part('群投票', 'Poll', 'drumlet://groupTask', group, { serviceCode: 'XTQUNTOUPIAO001' }),
      ],
    },
    {
      name: text('日程', 'Calendar'),
      logo: icon('calendar-event'),
      instruction: [part('新建日程', 'New appointment', 'drumlet://schedule', everywhere)],
    },
    {
      name: text('公司制度', 'Policies'),
      logo: icon('book'),
      pcAppType: 1,
      pcLink: '${domain.url}/static/apps/policies',
    },
  ]
}

export const shortcutRoutes: Routes = { 'GET /shortcut/pc/get': commands }
