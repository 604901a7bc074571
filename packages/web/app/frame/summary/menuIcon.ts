import { type Ref, computed, ref, watch } from 'vue'
import { ServiceCode, isAiNavServiceCode } from '#common/constants'
import type { NavMenuItem } from '#common/navMenu'
import { newestRequest } from '#common/newestRequest'
import { isIcon, isPictureAddress } from '#web/base'

/** Done also when the picture cannot be had: the entry shows another one then. */
const loadPicture = (address: string) =>
  new Promise<void>(done => {
    const picture = new Image()
    picture.onload = picture.onerror = () => done()
    picture.src = address
  })

const isBuiltin = ({ isMore, serviceCode }: NavMenuItem) =>
  isMore || Object.values<string>(ServiceCode).includes(serviceCode)

const isSvg = (address: string) => /\.svg(\?|$)/.test(address)

/** Which icon an entry shows, and how. */
export function useMenuIcon(item: () => NavMenuItem, isActive: Readonly<Ref<boolean>>, load = loadPicture) {
  const isAi = computed(() => isAiNavServiceCode(item().serviceCode))
  const wanted = computed(() => {
    const { icon, selectedIcon = '' } = item()
    return (isActive.value && selectedIcon) || icon || selectedIcon
  })
  const icon = ref(item().icon || wanted.value)
  const change = newestRequest()

  async function show(next: string) {
    const isWanted = change.begin()
    // the picture of the chosen assistant is a large one: until it has come, the plain one stays
    const isLarge = isAi.value && isActive.value && next === item().selectedIcon && isPictureAddress(next)
    if (isLarge) await load(next)
    if (isWanted()) icon.value = next
  }
  watch(wanted, next => void show(next), { immediate: true })

  return {
    icon,
    /** One of the client's own drawings, in the colour of the text. */
    isGlyph: computed(() => !!isBuiltin(item()) && isIcon(icon.value)),
    /** The theme's colour may take the place of the picture's own. */
    isTinted: computed(() => !isAi.value && (!item().isCustomSelectedIcon || isSvg(icon.value))),
    isEnlarged: computed(() => {
      const { selectedIcon } = item()
      return isAi.value && isActive.value && (!selectedIcon || icon.value === selectedIcon)
    }),
  }
}
