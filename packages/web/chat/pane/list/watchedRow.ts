import { onScopeDispose } from 'vue'

/** Tells once when some of a row comes into view. A newly watched row takes the place of the last one. */
export function useWatchedRow(onSeen: () => void) {
  let watched: Element | undefined
  const observer = new IntersectionObserver(entries => {
    if (!entries.some(({ isIntersecting, target }) => isIntersecting && target === watched)) return
    release()
    onSeen()
  })

  function release(): void {
    observer.disconnect()
    watched = undefined
  }
  onScopeDispose(release)

  return {
    release,
    isWatching: () => Boolean(watched?.isConnected),
    watch(row: Element): void {
      release()
      watched = row
      observer.observe(row)
    },
  }
}
