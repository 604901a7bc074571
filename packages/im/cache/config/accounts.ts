import { businessKinds } from './businessLinks'
import type { CachePictures } from './pictures'

export interface NotifyAccountConfig {
  type: string
  name: string
  photo: string
  multilingual: { zht: string; en: string }
}

export interface NamedKind {
  name: string
  photo?: string
}

/** Names and pictures of what the client itself puts into its lists, and the kinds of accounts and groups. */
export const builtInAccounts = (pictures: CachePictures, options: { isAiOpened?: boolean } = {}) => ({
  DEVICE: {
    WEB: { name: 'WEB', photo: pictures.device },
    MOBILE: { name: 'MOBILE', photo: pictures.device },
  } as Record<string, Required<NamedKind>>,
  FILE_ASSISTANT: { photo: pictures.device, name: '文件传输助手' },
  DIGITAL_AI_ASSISTANT: { photo: pictures.aiAssistant, name: '智能助理' },
  DEFAULT_PHOTO: {
    ROSTER: pictures.person,
    GROUP: pictures.person,
    SPACEASSISTANT: pictures.spaceAssistant,
    PUBACCOUNT: pictures.publicAccount,
  },
  /** Icons by the type of the file: "pdf.png". */
  FILE: { DEFAULT_ICO: pictures.file } as { DEFAULT_ICO: string; [icon: string]: string | undefined },
  PUB_TYPE: {
    pubaccount: {
      name: 'pubaccount',
      type: {
        app: { name: '工作通知', photo: pictures.workNotice },
        feed: { name: '动态通知', photo: pictures.feedNotice },
        groupnew: { name: '团队通知', photo: pictures.groupNotice },
        system: { name: '系统通知', photo: pictures.systemNotice },
        qz: { name: '空间通知', photo: pictures.spaceNotice },
        vmail: { name: '微邮通知', photo: pictures.mailNotice },
      } as Record<string, Required<NamedKind>>,
    },
    msgaccount: { name: 'msgaccount' },
    appaccount: { name: 'appaccount' },
  },
  TODO_CONFIG: {
    id: 'todo_digest',
    name: '待办通知',
    photo: pictures.todo,
    multilingual: { zht: '待辦通知', en: 'To-do Center' },
  },
  PUB_CONFIG: {
    notify_app: {
      type: 'app',
      name: '工作通知',
      photo: pictures.workNotice,
      multilingual: { zht: '工作通知', en: 'Work Notification' },
    },
    notify_alarm: {
      type: 'alarm',
      name: '预警通知',
      photo: pictures.alarmNotice,
      multilingual: { zht: '预警通知', en: 'Alarm Notification' },
    },
    notify_vmail: {
      type: 'vmail',
      name: '微邮通知',
      photo: pictures.mailNotice,
      multilingual: { zht: '微郵通知', en: 'Mini-Mail Notification' },
    },
  } as Record<string, NotifyAccountConfig>,
  /** The tab of member pickers for a kind of group. */
  GROUP_TYPE_FOR_SELECT: {
    group: 'innerGroupMember',
    cooperation: 'generalGroupMember',
    project: 'projectGroupMember',
  } as Record<string, string>,
  GROUP_TYPE_VAL: { GROUP: 'group', COOPERATION: 'cooperation', PROJECT: 'project' } as const,
  /** The service's numbers. */
  ENTITY_GROUP_TYPE: { 1: 'group', 2: 'cooperation', 3: 'project' } as Record<string, string>,
  /** What the id of a group may begin with; for some a second kind stands further on. */
  GROUP_TYPE: {
    group: { name: 'group', photo: pictures.group },
    traingroup: { name: 'traingroup' },
    app: { name: 'app' },
    jgroup: { name: 'jgroup' },
    dgroup: { name: 'dgroup' },
    cooperation: { name: 'cooperation' },
    sgroup: { project: { name: 'project' } },
  } as Record<string, Partial<NamedKind> & { project?: NamedKind }>,
  BUSINESS: businessKinds(pictures),
  AI: {
    on: Boolean(options.isAiOpened),
    id: 'pemmo_ai_bot_pre',
    name: 'Pemmo',
    photo: pictures.builtInAssistant,
  },
})
