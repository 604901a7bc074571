import type { ApplicationEvents } from './events/application'
import type { AssistantsEvents } from './events/assistants'
import type { ChatEvents } from './events/chat'
import type { ChatPanelsEvents } from './events/chatPanels'
import type { ConversationsEvents } from './events/conversations'
import type { FilesEvents } from './events/files'
import type { FrameEvents } from './events/frame'
import type { LoginEvents } from './events/login'
import type { NotificationEvents } from './events/notification'
import type { SearchEvents } from './events/search'
import type { SettingsEvents } from './events/settings'
import type { TasksEvents } from './events/tasks'
import type { WorkStatusEvents } from './events/workStatus'

/** Every event of the page's bus with the values that its handlers get, by the feature that it concerns. */
export interface PageEvents
  extends
    ApplicationEvents,
    AssistantsEvents,
    ChatEvents,
    ChatPanelsEvents,
    ConversationsEvents,
    FilesEvents,
    FrameEvents,
    LoginEvents,
    NotificationEvents,
    SearchEvents,
    SettingsEvents,
    TasksEvents,
    WorkStatusEvents {}
