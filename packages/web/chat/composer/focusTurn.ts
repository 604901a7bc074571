import { isInField } from '#web/base'

/** What had the focus when the user chose the conversation. */
let chosenFrom: Element | null = null

export const conversationChosen = () => void (chosenFrom = document.activeElement)

/** Its pane may take a while to come: who has gone to another field since then goes on there. */
export const isComposersTurn = () => document.activeElement === chosenFrom || !isInField()
