import { shallowRef } from 'vue'

/**
 * A picture stays invisible until it has loaded. One that fails, or turns out not to be wanted, is given up, and the
 * avatar shows something else until there is another address.
 */
export function usePhoto(address: () => string | undefined, isWanted = (_loaded: string) => true) {
  const outcome = shallowRef<{ of?: string; loaded?: boolean }>({})
  const settled = () => (outcome.value.of === address() ? outcome.value.loaded : undefined)
  const settle = (loaded: boolean) => void (outcome.value = { of: address(), loaded })

  return {
    /** What to load; '' when there is nothing, or nothing that loads. */
    get address() {
      return settled() === false ? '' : (address() ?? '')
    },
    get isShown() {
      return settled() === true
    },
    /** The attributes of the image element. */
    get image() {
      return {
        class: ['photo', { shown: this.isShown }],
        src: this.address,
        alt: '',
        onLoad: () => settle(isWanted(this.address)),
        onError: () => settle(false),
      }
    },
  }
}
