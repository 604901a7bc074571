/*
 * Answers the client's request for the composer's commands: sections with a name, an icon and
 * either a list of instructions or one link of their own. Names travel as JSON text inside the
 * JSON reply, holding the wording in all languages, so the client has to parse them once more.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import { inAllLanguages } from '../../pages/texts/index'

const text = (name: string) => JSON.stringify(inAllLanguages(name))

const group = { isInternal: 1, isCollaborative: 1, isSingleChat: 0 }
/**
 * Differs from `group` in one flag: these commands are offered in single chats as well.
 */
const everywhere = { ...group, isSingleChat: 1 }

/**
 * `more` is spread last, so it can replace a default as well as add a field such as `serviceCode`.
 */
const part = (name: string, pcLink: string, place: object, more: object = {}) => ({
  commandInstruction: text(name),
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
      name: text('会话'),
      logo: icon('message-circle'),
      instruction: [
        part('添加成员', 'drumlet://join', everywhere),
        part('搜索聊天记录', 'drumlet://search', everywhere),
        part('群公告', 'drumlet://groupNotice', group),
      ],
    },
    {
      name: text('任务'),
      logo: icon('checkbox'),
      instruction: [
        part('新建任务', 'drumlet://createTask', everywhere),
        part('群投票', 'drumlet://groupTask', group, { serviceCode: 'XTQUNTOUPIAO001' }),
      ],
    },
    {
      name: text('日程'),
      logo: icon('calendar-event'),
      instruction: [part('新建日程', 'drumlet://schedule', everywhere)],
    },
    {
      name: text('公司制度'),
      logo: icon('book'),
      pcAppType: 1,
      pcLink: '${domain.url}/static/apps/policies',
    },
  ]
}

export const shortcutRoutes: Routes = { 'GET /shortcut/pc/get': commands }
