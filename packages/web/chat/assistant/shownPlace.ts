import { onActivated, onBeforeUnmount, onDeactivated, onMounted, shallowRef } from 'vue'
import type { IMGroup } from '#im/cache/groups/group'
import type { GroupRobot } from '#web/message/writing/records'

/** One of the user's own assistants, in the place of a chat. */
export interface CopilotPlace {
  id: string
}

/** A robot of a group, in a panel beside the group's chat. */
export interface RobotPlace {
  groupId: string
  group?: IMGroup
  /** By what the assistant knows it. */
  robotId: string
  /** What to ask at once. */
  question: string
  /** Those of the group. */
  robots: () => readonly GroupRobot[]
  /** Also while the user looks elsewhere. */
  isOpen: boolean
  /** Its page is there. */
  enter: (page: { $el: Element; focus: () => void }) => void
  close: () => void
}

export type AssistantPlace = CopilotPlace | RobotPlace

export const isOfRobot = (place: AssistantPlace): place is RobotPlace => 'robotId' in place

/** Where the page of an assistant shows now. It stands in `CopilotPages`, as it may outlive its place. */
export const shownPlace = shallowRef<AssistantPlace>()

/** Shows the page in a component, for as long as that is on show. */
export function useShownPlace(place: AssistantPlace) {
  const show = () => void (shownPlace.value = place)
  function leave() {
    if (shownPlace.value === place) shownPlace.value = undefined
  }
  onMounted(show)
  onActivated(show)
  onDeactivated(leave)
  onBeforeUnmount(leave)
}
