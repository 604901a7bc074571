import { defineComponent } from 'vue'

/**
 * What lies inside is drawn by itself. Where something before it in the page cannot be drawn, the page leaves out all
 * that follows, and this goes on with what is true now.
 */
export const OwnTurn = defineComponent({
  name: 'OwnTurn',
  setup:
    (_, { slots }) =>
    () =>
      slots.default?.(),
})
