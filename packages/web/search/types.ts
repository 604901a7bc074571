import type { ShallowRef } from 'vue'
import type { PersonEntry } from '#http/requestParts'
import type { Department } from '#http/contactRecords'
import type { FoundAccount, FoundDocument, FoundMember, FoundSchedule } from '#http/globalsearch'
import type { FoundLocalGroup } from '#im/cache/groups/records'
import type { AgentRobotEntry } from '#im/cache/digests/records'
import type { IMTodo } from '#im/cache/todos/todo'
import type { FoundFriend, StoredDigital, StoredMessage, StoredNotification } from '#im/database'
import type { ListedApp } from '#web/shared/applications/appCache'

/** Somebody the user has a conversation with, or the chat with himself. */
export interface RecentContact {
  id: string
  name: string
  photo?: string
}

/** A message that was found. Of one that is for others alone, nothing is left but the note that it is. */
export interface MessageHit extends StoredMessage {
  /** What it says, in one line. */
  showContent: string
  isMasked: boolean
}

/** What was found in one conversation. */
export interface MessageHitGroup {
  /** The conversation's id, twice: rows have keys. */
  key: string
  oppositeId: string
  type: string
  /** Those that were read so far, the newest first. */
  items: MessageHit[]
  /** How many there are in the whole conversation. Never below what is held. */
  total: number
  /** False: there may be more than `total`, they are still being counted. */
  isCounted: boolean
  /** Of the newest hit. */
  ts: number
  sortId: string
  dateline: number
  sessionVersion: number
}

export interface FoundApp extends Partial<ListedApp> {
  serviceCode: string
}

export interface FoundSubscription extends Pick<FoundAccount, 'pubAccId'> {
  id: string
  name: string
  description?: string
  photo: string
  spaceId?: string
  spaceName?: string
}

/** A notification of the account for work, with the icon of the application that sent it. */
export interface FoundNotice extends StoredNotification {
  newIcon: string
  iconFont: string
}

export interface FoundIssue {
  key: string
  fields: {
    summary?: string
    project?: { avatarUrls?: Record<string, string> }
    issuetype?: { iconUrl?: string }
    status?: { name?: string }
    priority?: { iconUrl?: string }
    reporter?: { displayName?: string }
    assignee?: { displayName?: string }
    updated?: string
  }
  /** The number in another system by which it was found. */
  _showKeyInfo?: string
}

/** What each category finds, in the order of the sections. */
export interface CategoryHits {
  recentContacts: RecentContact
  friends: FoundFriend
  contacts: FoundMember & { id?: string; vltUserId?: string }
  assistant: StoredDigital
  outerMember: PersonEntry & { id?: string; name?: string }
  robot: AgentRobotEntry & { itemType: 'robot' }
  g_apps: FoundApp
  group: FoundLocalGroup
  /** A conversation with its hits, or once one is opened (`isExpandedByOppositeId`) a hit of it. */
  message: MessageHitGroup | MessageHit
  schedule: FoundSchedule & { color?: string }
  documents: FoundDocument
  subscriptions: FoundSubscription
  pendingNotice: IMTodo
  workNotice: FoundNotice
  JIRA: FoundIssue
  dept: Department & { content: string }
}

export type CategoryKey = keyof CategoryHits
export type SearchHit = CategoryHits[CategoryKey]
export type ResultTab = 'all' | CategoryKey

export interface NamedValue {
  name: string
  value: number | string
}

/** "keyboard": the user pressed Enter. */
export type Trigger = Event | 'keyboard' | undefined

/** What a search holds of one category. The records are reactive, the hits in them are not: lists are replaced. */
export interface SearchCategory<Key extends CategoryKey = CategoryKey> {
  readonly type: Key
  /** The title, in the page's language. */
  readonly name: string
  /** Where to look, and the choice. */
  tabList?: readonly NamedValue[]
  status: number | string
  /** Unfolded among all results, and in the tab of its own. */
  isShow: boolean
  isExpand: boolean
  /** It waits for its first answer, too. */
  isLoading: boolean
  /** It has been loading for a second: what stands below it waits no longer. */
  isSlow: boolean
  /** Its source did not answer: nothing is known of what there is. It is asked again by itself. */
  hasFailed: boolean
  /** The first `count` hits, for the tab with all results. */
  data: readonly CategoryHits[Key][]
  count: number
  /** `data` is all there is. */
  noMore: boolean
  /** What the tab of its own shows. */
  allData: readonly CategoryHits[Key][]
  allPage: number
  allCount: number
  /** It shows all there is. */
  allNoMore: boolean
  /** Every hit that is there. */
  totalData: readonly CategoryHits[Key][]
  /** Of messages: those of one conversation are shown, one by one. */
  isExpandedByOppositeId: boolean
  /** Looks again after `status` or a filter has changed. */
  getDataFun?(): void
  /** Opens a hit. */
  onclick(hit: CategoryHits[Key], trigger?: Trigger): void
}

/** By category, in the order of the sections. Not every user has assistants. */
export type SearchResults = {
  [Key in Exclude<CategoryKey, 'assistant'>]: SearchCategory<Key>
} & { assistant?: SearchCategory<'assistant'> }

/** What else a message, or a group, must fulfil. */
export interface SearchCondition {
  /** Conversations. */
  digests?: readonly { id: string; name?: string }[]
  /** Senders, or members. */
  members?: readonly { id: string; name?: string }[]
  /** Epoch milliseconds: the first moment of the first day, the last of the last. */
  startTime?: number
  endTime?: number
}

/** What the user looks for, as the result list knows it. Reactive: the engine reads it anew for each search. */
export interface SearchHost {
  readonly keyword: string
  readonly selectedTab: ResultTab
  readonly pickMsgCondition?: SearchCondition
  readonly pickGroupCondition?: SearchCondition
  /** The filters for documents: the service's codes with commas between them, and days, "yyyy-MM-dd" or empty. */
  readonly fileType: string
  readonly startTime: string
  readonly endTime: string
  scrollToTop(): void
  /** Puts the row with this hit on top, once it is drawn. */
  scrollToHit(hit: SearchHit): void
  /** Opens the selected application as a click on its tile does. */
  openSelectedTile(): void
}

/** The search behind the result list. */
export interface SearchEngine {
  /** Other records after each `reset`. */
  readonly resultData: Readonly<ShallowRef<SearchResults>>
  /** Empties all categories, for a new keyword. What is still on its way will not be shown. */
  reset(): void
  /** Looks for the keyword in the categories of a tab, by default the selected one. Resolves when all have ended. */
  init(tab?: ResultTab): Promise<void>
  /** Each looks again for keyword and condition, and works without a keyword, too. */
  getMessage(): Promise<void>
  getGroup(): Promise<void>
  /** Shows more in a category's own tab. One page at a time comes, however often it is called. */
  nextPage(type: CategoryKey): Promise<void>
  /** Leaves the messages of one conversation, back to all conversations. */
  restoreGlobalMessageAggregate(): void
}
