import type { ChatImage, LocalFile, Thumbnail } from '#common/chatUploads'
import type { IMMessage } from '#im/cache/messages/message'
import type { Peer } from '#im/cache'

/** A picture as it stands in the editor. */
export interface ImageEmbed {
  imageId: string
  /** The thumbnail as a data address; the key of its `ComposerImage`. */
  url: string
}

/** One piece of the editor's content, in document order. */
export interface EditorOperation {
  insert: string | { image: ImageEmbed }
  /** `mention`: whom the text stands for, as `markOf` says it. */
  attributes?: { mention?: string }
}

export interface ComposerImage extends ChatImage {
  thumbImg: Thumbnail
  imageId: string
  /** When it entered the editor, in ms. */
  timestamp: number
}

/** What was written in a conversation and not sent. The pane writes `reply`, the composer the rest. */
export interface ComposerDraft {
  content?: string
  editorDelta?: readonly EditorOperation[]
  imageMap?: Record<string, ComposerImage>
  dateline?: number
  /** Member → name shown. */
  atUser?: Record<string, string>
  reply?: IMMessage | null
}

/** A robot that answers when it is mentioned. */
export interface ReplyRobot {
  robotUserId: string
  robotId: string
  aiRobotId?: string
  robotName: string
  callbackUrl?: string
  /** 0: switched off. */
  enableFlag?: number
  ytenantId?: string
}

/** A robot of the open group. */
export interface GroupRobot extends ReplyRobot {
  id: string
  name: string
  logo?: string
  icon?: string
  /** See `isAiRobot`. */
  robotType?: number
  replyFlag?: number
  robotExplain?: string
  oppositeId?: string
  /** "setting" leads to where robots are added to the group `from`. */
  flagType?: string
  from?: string
}

export interface OpenConversation {
  id: string
  type: string
  entity: Peer | undefined
  /** 1: files of the enterprise, 2: personal ones. */
  entityType?: number
}

/** All of it changes in one step when another conversation opens. */
export interface ComposerProps extends OpenConversation {
  isMoreOpr?: boolean
  /** A message is shown above it that the next text answers. */
  isReplying?: boolean
  selectedMsgIds?: string[]
  aiRobotList?: GroupRobot[]
  replyRobotList?: ReplyRobot[]
  visible?: boolean
  canSendMsg?: boolean
  /** Why a claw cannot answer now: what the pane calls `clawStatusNotice`. */
  clawUnavailableNotice?: string
}

/** What the pane calls on the composer. */
export interface ComposerHandle {
  focus: () => void
  onFileDrop: (event: DragEvent) => void
  appendEditorContent: (operations: EditorOperation[]) => void
  handleFileData: (files: LocalFile[]) => Promise<void>
  sendTextMessage: (text?: string) => Promise<void>
}
