import { useCommonStore } from '../../store/common'
import { getAvatarColors, getAvatarRadius, getAvatarTextSize } from './avatarRules'

/** The measures and colours that all avatars share. Without a width an avatar fills its container. */
export function useAvatar(width: () => number | undefined) {
  const common = useCommonStore()
  return {
    box(radius = '6px') {
      const given = width()
      if (!given) return { width: '100%', height: '100%', borderRadius: radius }
      return { width: `${given}px`, height: `${given}px`, borderRadius: `${getAvatarRadius(given)}px` }
    },
    textSize(otherwise = '12px') {
      const given = width()
      return given ? `${getAvatarTextSize(given)}px` : otherwise
    },
    colors(name?: string) {
      const { backgroundColor, nameColor } = getAvatarColors(name, common.themeAvatar)
      return { backgroundColor, color: nameColor }
    },
  }
}
