import { readonly, ref } from 'vue'

export const themeTypes = ['default', 'defaultDark', 'dts'] as const
export type ThemeType = (typeof themeTypes)[number]

const attribute = 'theme-type'
const current = ref<ThemeType>('default')

const read = () => themeTypes.find(type => type === document.body.getAttribute(attribute)) ?? 'default'

/** The theme of the frame, for views that change more than a colour. The body's attribute is the truth. */
export const themeType = readonly(current)

export function followThemeType() {
  if (!document.body.hasAttribute(attribute)) document.body.setAttribute(attribute, 'default')
  current.value = read()
  new MutationObserver(() => (current.value = read())).observe(document.body, {
    attributeFilter: [attribute],
  })
}
