import { shallowRef } from 'vue'

/** The assistant in the place of a chat, by its id. */
export const shownCopilot = shallowRef('')
