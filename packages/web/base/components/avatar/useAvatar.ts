import { shallowRef, watch } from 'vue'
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

/** The record of an id, asked for again when the id changes: rows of lists are used for one person after another. */
export function useRecord<Value extends object>(
  id: () => string | undefined,
  ask: (id: string) => Value | undefined | Promise<Value | undefined>,
) {
  const record = shallowRef<Value>()
  async function take(asked: string, answer: Promise<Value | undefined>) {
    record.value = undefined
    const found = await answer
    if (asked === id()) record.value = found
  }
  watch(
    id,
    asked => {
      const answer = asked ? ask(asked) : undefined
      if (asked && answer instanceof Promise) void take(asked, answer)
      else record.value = answer as Value | undefined
    },
    { immediate: true },
  )
  return record
}

/**
 * A picture stays invisible until it has loaded. One that fails is given up, and the avatar shows something else,
 * until there is another address.
 */
export function usePhoto(address: () => string | undefined) {
  const outcome = shallowRef<{ of?: string; loaded?: boolean }>({})
  const settled = () => (outcome.value.of === address() ? outcome.value.loaded : undefined)
  return {
    /** What to load; '' when there is nothing, or nothing that loads. */
    get address() {
      return settled() === false ? '' : (address() ?? '')
    },
    get isShown() {
      return settled() === true
    },
    onRight: () => void (outcome.value = { of: address(), loaded: true }),
    onError: () => void (outcome.value = { of: address(), loaded: false }),
  }
}
