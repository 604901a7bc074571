import { defineAsyncComponent } from 'vue'

/** The library's tooltip, loaded when it is first shown. For the frame, which must not wait for it. */
export const LateTooltip = defineAsyncComponent(() => import('./tooltip'))
