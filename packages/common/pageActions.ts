import { named } from './actions/action'
import { applicationActions } from './actions/application'
import { assistantsActions } from './actions/assistants'
import { contactsActions } from './actions/contacts'
import { filesActions } from './actions/files'
import { forwardingActions } from './actions/forwarding'
import { frameActions } from './actions/frame'
import { loginActions } from './actions/login'
import { meetingsActions } from './actions/meetings'
import { messagerActions } from './actions/messager'
import { notificationActions } from './actions/notification'
import { screenCastActions } from './actions/screenCast'
import { searchActions } from './actions/search'
import { settingsActions } from './actions/settings'
import { tasksActions } from './actions/tasks'
import { webAppsActions } from './actions/webApps'
import { workStatusActions } from './actions/workStatus'

/** What features ask of each other, by the feature that does it. Its module is loaded with the first call. */
export const pageActions = named({
  ...applicationActions,
  ...assistantsActions,
  ...contactsActions,
  ...filesActions,
  ...forwardingActions,
  ...frameActions,
  ...loginActions,
  ...meetingsActions,
  ...messagerActions,
  ...notificationActions,
  ...screenCastActions,
  ...searchActions,
  ...settingsActions,
  ...tasksActions,
  ...webAppsActions,
  ...workStatusActions,
})

export type PageActions = typeof pageActions
