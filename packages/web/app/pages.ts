import { type Component, defineAsyncComponent } from 'vue'
import { notBuiltPages } from '#constant/notBuilt'
import { notBuiltPage } from '#web/base'

type Screen = () => Promise<{ default: Component }>

/** The screens behind the routes, each loaded when it is first shown. */
const screens = {
  Login: () => import('#web/login/LoginView.vue'),
  IM: () => import('#web/messager/ImView.vue'),
} satisfies Record<string, Screen>

/** The conversations will be wanted as soon as their connection is there. */
export const loadConversations = () => void screens.IM().catch(() => {})

type NotBuilt = keyof typeof notBuiltPages
const isNotBuilt = (name: string): name is NotBuilt => Object.hasOwn(notBuiltPages, name)

/**
 * A page whose line leaves `notBuiltPages` must have its screen above, else its route does not compile. The frame does
 * not wait for the page inside it, which comes when it is loaded.
 */
export const page = (name: NotBuilt | keyof typeof screens, fillsWindow = false): Component =>
  isNotBuilt(name) ? notBuiltPage(name, fillsWindow) : defineAsyncComponent(screens[name])
