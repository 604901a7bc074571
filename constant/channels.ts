import type { BrowserInvokes, BrowserMessages, BrowserPageMessages } from '#constant/channels/browser'
import type { CoreInvokes, CoreMessages, CorePageMessages, CoreSyncs } from '#constant/channels/core'
import type { DatabaseInvokes } from '#constant/channels/database'
import type {
  CaptureMessages,
  CapturePageMessages,
  NotificationInvokes,
  NotificationMessages,
  NotificationPageMessages,
  WidgetInvokes,
  WidgetMessages,
  WidgetPageMessages,
} from '#constant/channels/desktop'
import type { FileInvokes, FilePageMessages, FileSyncs } from '#constant/channels/files'
import type { UpdateInvokes, UpdateMessages, UpdatePageMessages } from '#constant/channels/update'

/**
 * Every channel with its types, one interface for each room. The shell's actions are invoke channels too;
 * their types come from the actions themselves.
 */
export interface InvokeChannels
  extends
    CoreInvokes,
    DatabaseInvokes,
    FileInvokes,
    BrowserInvokes,
    NotificationInvokes,
    WidgetInvokes,
    UpdateInvokes {}

/** One-way, from a page to the shell. */
export interface ShellMessages
  extends
    CoreMessages,
    BrowserMessages,
    NotificationMessages,
    WidgetMessages,
    CaptureMessages,
    UpdateMessages {}

/** The page waits for the answer, and so does everything in it. */
export interface SyncChannels extends CoreSyncs, FileSyncs {}

/** What a page hears, from the shell or from another page. */
export interface PageMessages
  extends
    CorePageMessages,
    BrowserPageMessages,
    NotificationPageMessages,
    WidgetPageMessages,
    CapturePageMessages,
    FilePageMessages,
    UpdatePageMessages {}
