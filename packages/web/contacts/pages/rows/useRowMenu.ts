import { computed, ref } from 'vue'

/** A row's menu is there while the pointer or the focus is in the row, or the menu itself is open. */
export function useRowMenu() {
  const isPointedAt = ref(false)
  const hasFocus = ref(false)
  const isMenuOpen = ref(false)

  return {
    isMenuShown: computed(() => isPointedAt.value || hasFocus.value || isMenuOpen.value),
    onMenuOpen: (isOpen: boolean) => void (isMenuOpen.value = isOpen),
    row: {
      onMouseenter: () => void (isPointedAt.value = true),
      onMouseleave: () => void (isPointedAt.value = false),
      onFocusin: () => void (hasFocus.value = true),
      onFocusout: ({ currentTarget, relatedTarget }: FocusEvent) =>
        void (hasFocus.value = (currentTarget as Element).contains(relatedTarget as Element | null)),
    },
  }
}
