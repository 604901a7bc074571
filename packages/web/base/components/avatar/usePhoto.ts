import { getCurrentScope, onScopeDispose, shallowRef, watch } from 'vue'
import { awaitPicture } from '../../awaitPicture'
import { useCommonStore } from '../../store/common'

/** Photos that have been seen need no second wait: rows of lists come and go with every turn of the wheel. */
const seen = new Set<string>()

/**
 * A picture stays invisible until it has loaded. One that fails, or turns out not to be wanted, is given up, and the
 * avatar shows something else until there is another address, the network is back, or the picture can be had.
 */
export function usePhoto(address: () => string | undefined, isWanted = (_loaded: string) => true) {
  const outcome = shallowRef<{ of?: string; loaded?: boolean }>({})

  const scope = getCurrentScope()
  let stopWaiting = () => {}
  if (scope) onScopeDispose(() => stopWaiting())

  function settle(of: string, loaded: boolean) {
    stopWaiting()
    if (loaded) seen.add(of)
    outcome.value = { of, loaded }
  }

  function fail(of: string) {
    settle(of, false)
    if (!scope?.active) return
    const common = useCommonStore()
    const tryAgain = () => {
      stopWaiting()
      outcome.value = {}
    }
    const stopLooking = awaitPicture(of, tryAgain)
    const stopWatching = scope.run(() =>
      watch(
        () => common.onLine,
        isOnline => isOnline && tryAgain(),
      ),
    )
    stopWaiting = () => {
      stopLooking()
      stopWatching?.()
    }
  }

  return {
    /** What to load; '' when there is nothing, or nothing that loads. */
    get address() {
      const wanted = address() ?? ''
      return outcome.value.of === wanted && !outcome.value.loaded ? '' : wanted
    },
    get isShown() {
      const { address: wanted } = this
      return seen.has(wanted) || outcome.value.of === wanted
    },
    /** The attributes of the image element. */
    get image() {
      const { address: src, isShown } = this
      return {
        class: ['photo', { shown: isShown }],
        src,
        alt: '',
        onLoad: () => isShown || settle(src, isWanted(src)),
        onError: () => fail(src),
      }
    },
  }
}
