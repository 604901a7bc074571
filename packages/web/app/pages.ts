import { type Component, defineAsyncComponent } from 'vue'
import { notBuiltPages } from '#constant/notBuilt'
import { notBuiltPage } from '#web/base'
import ImView from '#web/messager/ImView.vue'

/** The screens behind the routes. The conversations come with the frame; every other is loaded when it is first shown. */
const screens = {
  Login: defineAsyncComponent(() => import('#web/login/LoginView.vue')),
  IM: ImView,
} satisfies Record<string, Component>

type NotBuilt = keyof typeof notBuiltPages
const isNotBuilt = (name: string): name is NotBuilt => Object.hasOwn(notBuiltPages, name)

/** A page whose line leaves `notBuiltPages` must have its screen above, else its route does not compile. */
export const page = (name: NotBuilt | keyof typeof screens, fillsWindow = false): Component =>
  isNotBuilt(name) ? notBuiltPage(name, fillsWindow) : screens[name]
