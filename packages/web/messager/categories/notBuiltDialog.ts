import { defineComponent } from 'vue'
import { notBuilt } from '#common/notBuilt'

/** Stands in for a dialog that nobody has built yet: the user is told, and the place for it closes. */
export const notBuiltDialog = (name: string, close: () => void) =>
  defineComponent({
    name,
    inheritAttrs: false,
    setup() {
      notBuilt(name).catch(close)
      return () => null
    },
  })
