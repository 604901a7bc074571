/** A document that is written anew, as editors do in their frames, takes all listeners of its window away. */
export function whenWrittenAnew(listenAgain: () => void) {
  const look = (changes: MutationRecord[]) => {
    if (changes.some(({ removedNodes }) => removedNodes.length)) listenAgain()
  }
  new MutationObserver(look).observe(document, { childList: true })
}
