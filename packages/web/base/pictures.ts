import defaultGroup from './pictures/default-group.svg'
import defaultPerson from './pictures/default-person.svg'
import defaultTeam from './pictures/default-team.svg'
import groupAssistant from './pictures/group-assistant.svg'
import joinSpace from './pictures/join-space.svg'
import logo from './pictures/logo.svg'
import noData from './pictures/no-data.svg'
import noSearch from './pictures/no-search.svg'
import notice from './pictures/notice.svg'
import publicAccount from './pictures/public-account.svg'
// within its address it would be drawn apart, and stand still
import thinking from './pictures/thinking.svg?no-inline'
import todoCentre from './pictures/todo-centre.svg'
import warning from './pictures/warning.svg'

/** Addresses of the pictures that several screens share. */
export const pictures = {
  /** The client's own mark. */
  logo,
  /** Avatars of what has no photo. */
  defaultPerson,
  defaultGroup,
  defaultTeam,
  publicAccount,
  groupAssistant,
  todoCentre,
  joinSpace,
  /** Empty states: nothing there, nothing found. */
  noData,
  noSearch,
  /** Headers of message boxes. */
  notice,
  warning,
  /** Moves by itself. */
  thinking,
}
