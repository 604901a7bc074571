/**
 * Follows the pointer from a press until the button is let go, also beyond the element and the window. A release that
 * another program swallowed shows in the next move.
 */
export function followPointer(move: (event: PointerEvent) => void, end: () => void = () => {}) {
  const following = new AbortController()
  const { signal } = following
  const finish = () => {
    following.abort()
    end()
  }
  addEventListener('pointermove', event => (event.buttons ? move(event) : finish()), { signal })
  addEventListener('pointerup', finish, { signal })
  addEventListener('pointercancel', finish, { signal })
}
