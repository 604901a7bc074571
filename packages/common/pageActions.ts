/*
 * Merges the action groups of the features into one object, so that a caller needs `pageActions`
 * alone and no import from the feature that does the work. An owner registers through an action's
 * `ownedBy` with a loader; until then a call tells the user and rejects with the action's name.
 * The groups are spread into one flat object, so names must differ across all groups: of two equal
 * ones the later group would silently win.
 */
import { named } from './actions/action'
import { applicationActions } from './actions/application'
import { assistantsActions } from './actions/assistants'
import { chatActions } from './actions/chat'
import { contactsActions, newGroupActions } from './actions/contacts'
import { filesActions } from './actions/files'
import { forwardingActions } from './actions/forwarding'
import { callActions, frameActions, meetingCallActions } from './actions/frame'
import { loginActions } from './actions/login'
import { meetingsActions } from './actions/meetings'
import { messageActions } from './actions/message'
import { notificationActions } from './actions/notification'
import { robotsActions } from './actions/robots'
import { newScheduleActions, scheduleConflictActions } from './actions/schedule'
import { screenCastActions } from './actions/screenCast'
import { searchActions } from './actions/search'
import { tasksActions } from './actions/tasks'
import { todoCentreActions } from './actions/todoCentre'
import { upgradeActions } from './actions/upgrade'
import { webAppsActions } from './actions/webApps'
import { workStatusActions } from './actions/workStatus'

/** What features ask of each other, by the feature that does it. Its module is loaded with the first call. */
export const pageActions = named({
  ...applicationActions,
  ...assistantsActions,
  ...chatActions,
  ...contactsActions,
  ...newGroupActions,
  ...filesActions,
  ...forwardingActions,
  ...callActions,
  ...frameActions,
  ...meetingCallActions,
  ...loginActions,
  ...meetingsActions,
  ...messageActions,
  ...notificationActions,
  ...robotsActions,
  ...newScheduleActions,
  ...scheduleConflictActions,
  ...screenCastActions,
  ...searchActions,
  ...tasksActions,
  ...todoCentreActions,
  ...upgradeActions,
  ...webAppsActions,
  ...workStatusActions,
})

/**
 * Derived from the object, so an action added to one of the groups appears here by itself.
 */
export type PageActions = typeof pageActions
