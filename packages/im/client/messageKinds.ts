import { favType } from '#common/constants'
import { type Fields, own, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { cardLine, customDataOf, extendType } from './cards'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from './constants'

/**
 * What a kind of message is: how it reads in a line, by what it is found, what may be done with it. A new kind is one
 * entry here, and one component where messages are drawn.
 */

/** `tick` means to choose it together with others, `convert` to make a task, schedule or relay of it, `bar` the buttons beside it. */
export type Deed = 'forward' | 'later' | 'revoke' | 'copy' | 'reply' | 'collect' | 'tick' | 'convert' | 'bar'

/** One line for a message. The highlight is a tag in front of it. */
export interface Preview {
  digest: string
  highlight: string
}

interface Kind {
  forbids?: readonly Deed[]
}

/** What the content itself is, by its number on the wire. */
export interface ContentKind extends Kind {
  /** Where a single line stands for the message. Texts are read by the record beside them. */
  line?: (content: Fields, data: Fields) => string | Preview
  /** The same in a chat record that is sent on. */
  recordLine?: (content: Fields, data: Fields) => string
  /** By what it is found; nothing for what says nothing in words. */
  searchText?: (content: Fields, data: Fields) => string
  /** As what it is kept among the favourites, and under which name. */
  favourite?: { type: number; name: (content: Fields, data: Fields) => string }
}

/** The conversation's row, as far as its line depends on it. */
interface Row {
  type?: string
  digest: string
  /** Who wrote the message, as the directory calls him. */
  writer?: string
}

/** What comes with a text, by the name in `extend_type`. */
export interface ExtendKind extends Kind {
  /** As above, from the record beside the text. Without it, or when it is empty, the text stands for itself. */
  line?: (extend: Fields, content: unknown) => string | Preview
  /** `text` is what the message would show without it. */
  recordLine?: (extend: Fields, text: string) => string
  /** A business object that comes along says more. */
  isWeak?: boolean
  /** The line in the list of conversations, and the whole of it for those who point there. */
  rowLine?: (extend: Fields, row: Row) => string
  rowTitle?: (extend: Fields, row: Row) => string
  favourite?: number
  /** Typed in the composer, so that it can go there again. */
  isWritten?: boolean
}

const tagged = (tag: string, field: string) => ({
  line: (fields: Fields) => tag + textOf(fields[field]),
  recordLine: (fields: Fields) => `${tag} ${textOf(fields[field])}`,
})
const named =
  (field: string) =>
  (fields: Fields): string =>
    textOf(fields[field])
const firstArticle = ({ content }: Fields) => recordsOf(content)[0] ?? {}
const decodedTitle = ({ title }: Fields) => decodeURIComponent(textOf(title))

const { TEXT, FILE, IMAGE, REDPACKET, SMALLVIDEO, MERGEFORWARD, SINGLEGRAPHIC } = MESSAGE_CONTENT_TYPE
const { SHAREFILE, UNIVERSAL, UNREAL, MOREGRAPHIC, AUDO, LOCATION, SHARE } = MESSAGE_CONTENT_TYPE

const sticker = ({ isSticker, stickerName }: Fields) =>
  isSticker ? `[${textOf(stickerName) || '动画表情'}]` : '[图片]'
const sharedFile = ({ name }: Fields) => `[分享文件]${textOf(name)}`

const otherContent: ContentKind = { forbids: ['revoke', 'copy', 'reply'] }
const article: ContentKind = { forbids: ['forward', 'later', 'revoke', 'copy', 'reply'] }

const contentKinds: Record<number, ContentKind> = {
  [TEXT]: {},
  [UNIVERSAL]: {},
  [FILE]: {
    ...tagged('[文件]', 'name'),
    searchText: named('name'),
    favourite: { type: favType.file, name: named('name') },
    forbids: ['copy'],
  },
  [IMAGE]: {
    line: sticker,
    recordLine: sticker,
    favourite: { type: favType.picture, name: named('name') },
  },
  [REDPACKET]: {
    ...otherContent,
    line: ({ message }) => ({ digest: textOf(message), highlight: '[红包]' }),
    recordLine: tagged('[红包]', 'message').recordLine,
  },
  [SMALLVIDEO]: {
    line: () => '[视频]',
    recordLine: () => '[视频] ',
    favourite: { type: favType.video, name: named('name') },
    forbids: ['copy', 'reply'],
  },
  [MERGEFORWARD]: {
    line: () => '[聊天记录]',
    recordLine: () => '[聊天记录] ',
    searchText: (_, { content, title }) => textOf(content) || textOf(title),
    favourite: { type: favType.merge, name: (_, { content }) => textOf(content) },
    forbids: ['copy', 'reply', 'tick'],
  },
  [SINGLEGRAPHIC]: {
    ...article,
    line: ({ title }, data) => textOf(title) || textOf(data.title) || '[图文]',
    recordLine: ({ title }) => textOf(title) || '[图文] ',
    searchText: (content, data) => decodedTitle(data) || decodedTitle(content),
  },
  [MOREGRAPHIC]: {
    ...article,
    line: (_, data) => textOf(firstArticle(data).title) || '[图文]',
    recordLine: (_, data) => textOf(firstArticle(data).title) || '[图文] ',
    searchText: (_, { content }) => recordsOf(content).map(decodedTitle).join('\n'),
  },
  [SHAREFILE]: {
    line: sharedFile,
    recordLine: sharedFile,
    searchText: named('name'),
    favourite: { type: favType.file, name: named('name') },
    forbids: ['copy', 'reply'],
  },
  [UNREAL]: { ...otherContent, line: () => '' },
  [AUDO]: {
    line: () => '[语音]',
    recordLine: () => '[语音] ',
    favourite: { type: favType.voice, name: named('name') },
    // of its transcript
    forbids: ['forward', 'reply'],
  },
  [LOCATION]: {
    ...tagged('[位置]', 'address'),
    searchText: ({ address, subAddress }) => `${textOf(address)}\n${textOf(subAddress)}`,
    favourite: { type: favType.position, name: named('address') },
    forbids: ['copy', 'reply'],
  },
  [SHARE]: { ...otherContent, line: () => '[分享]', recordLine: () => '[分享] ' },
}

const link = tagged('[链接]', 'title')
const ownText = (_: Fields, text: string) => text
const card: ExtendKind = {
  line: cardLine,
  recordLine: ownText,
  // cards say themselves whether they can be sent on
  forbids: ['forward', 'convert'],
}

const said = ({ content, title }: Fields) => textOf(content) || textOf(title)
const nameTag = ({ from_name: name }: Fields) => (name ? `[${textOf(name)}]` : '')
const praiseForbids: Deed[] = ['forward', 'revoke', 'bar']
/** Praise with gold beans. */
const beans = (highlight: string): ExtendKind => ({
  line: extend => ({ digest: said(extend), highlight }),
  recordLine: ({ content }) => `${highlight} ${textOf(content) || '0'}`,
  forbids: praiseForbids,
})
const praise: ExtendKind = {
  line: extend => ({ digest: said(extend), highlight: nameTag(extend) }),
  recordLine: (extend, text) => (nameTag(extend) ? `${nameTag(extend)} ` : text) + said(extend),
  forbids: praiseForbids,
}

const invitation = (_: Fields, { writer = '' }: Row) =>
  `[${lang('链接')}]${writer}${lang('邀请您参加视频会议')}`

/** Somebody wants to edit a document together. */
const application = (_: Fields, { type, digest }: Row) =>
  type === CHAT_TYPE.GROUP_CHAT
    ? `@${digest} ${lang('我申请该文档在线编辑权限')}`
    : lang('我向你发送了一条“在线编辑”权限申请')

/** What the client itself says in a chat, by the kind of the prompt. */
export const prompts: Record<string, string> = {
  AddIntelligentAssistant: '该群已升级为超级群，体验AI 超级群助理帮您高效工作',
  deleteIntelligentAssistant: '该群超级群已取消，为您自动移除 AI 超级群助理',
}

const plainText: ExtendKind = { isWritten: true }
const known: ExtendKind = { forbids: ['forward', 'revoke'] }
const unknown: ExtendKind = { forbids: ['forward', 'revoke', 'bar'] }
const nothing: Deed[] = ['forward', 'revoke', 'copy', 'reply', 'collect', 'convert', 'bar']
const meeting: Deed[] = ['reply', 'collect', 'convert', 'tick']

const extendKinds: Record<string, ExtendKind> = {
  robotMessage: card,
  universalMessage: card,
  imageTextMessage: { isWritten: true },
  storyMessage: { ...link, favourite: favType.link, forbids: ['forward'] },
  shareMessage: { ...link, favourite: favType.link, forbids: ['copy', 'reply', 'convert'] },
  liveMessage: { ...link, rowLine: invitation, favourite: favType.link, forbids: meeting },
  tencentMeeting: { rowLine: invitation, forbids: meeting },
  tencentMessage: { ...unknown, line: link.line },
  huaweiMeeting: { ...known, ...link },
  urlMessage: { favourite: favType.link, forbids: ['revoke'] },
  schemeMessage: { forbids: ['revoke'] },
  lightAppMessage: { ...link, forbids: ['revoke', 'copy', 'reply', 'convert', 'bar'] },
  businessMessage: { line: link.line, forbids: nothing },
  sceneCardMessage: { forbids: nothing },
  cardMessage: {
    ...tagged('[名片]', 'title'),
    favourite: favType.carte,
    forbids: ['copy', 'reply', 'convert'],
  },
  honourMessage: beans('[荣耀红包]'),
  honourRainMessage: beans('[金豆雨]'),
  honourPublicMessage: praise,
  honourShareMessage: praise,
  applyFileMessage: {
    line: extend => textOf(customDataOf(extend).applyName),
    recordLine: ownText,
    isWeak: true,
    rowLine: application,
    rowTitle: application,
    forbids: ['copy', 'reply', 'convert'],
  },
  chatGroupAppMessage: {
    ...known,
    line: () => '[群应用]',
    recordLine: () => '[群应用] ',
    isWeak: true,
  },
  businessTemplateMessage: {
    ...known,
    rowLine: () => `[${lang('链接')}]${lang('通知消息')}`,
    rowTitle: () => lang('不支持查看此消息，试试升级最新版或使用移动端查看'),
  },
  promptMessage: {
    ...known,
    rowLine(extend) {
      const prompt = own(prompts, customDataOf(extend).prompt_type)
      return prompt ? lang(prompt) : ''
    },
  },
  cloudApprovalMessage: known,
  intelligentScheduleMessage: known,
  intelligentMeetingMessage: known,
  updateEnterpriseMessage: known,
  miniProgramMessage: known,
  apiCloudProgramMessage: known,
  invalidFileMessage: known,
}

export const isText = (contentType?: number): boolean => contentType === TEXT || contentType === UNIVERSAL

export const contentKindOf = (contentType?: number): ContentKind =>
  own(contentKinds, contentType) ?? otherContent

export function extendKindOf(extend: unknown): ExtendKind {
  const kind = extendType(extend)
  return kind ? (own(extendKinds, kind) ?? unknown) : plainText
}

/** Whether the kind of a message lets it happen. Its state, and who asks, are other questions. */
export const allows = (data: { contentType?: number; extend?: unknown }, deed: Deed): boolean =>
  ![contentKindOf(data.contentType), extendKindOf(data.extend)].some(({ forbids }) => forbids?.includes(deed))
