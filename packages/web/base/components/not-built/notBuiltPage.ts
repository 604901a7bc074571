import { type Component, h } from 'vue'
import { notBuiltPages } from '#constant/notBuilt'
import NotBuiltPage from './NotBuiltPage.vue'

/** The page that stands in for one nobody has built yet. */
export const notBuiltPage = (name: keyof typeof notBuiltPages, fillsWindow = false): Component => ({
  name,
  // properties of the page that will stand here
  inheritAttrs: false,
  render: () => h(NotBuiltPage, { title: notBuiltPages[name], fillsWindow }),
})
