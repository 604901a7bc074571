/**
 * The newest request wins: whoever asks again, or has moved on to another `place` (chat, filter, space, member …),
 * wants no answer to an earlier question.
 *
 *     const search = newestRequest(() => props.chatId)
 *
 *     async function find(text: string) {
 *       const isWanted = search.begin()
 *       const hits = await ask(text)
 *       if (isWanted()) found.value = hits
 *     }
 */
export function newestRequest(place: () => unknown = () => undefined) {
  let newest = 0
  return {
    /** What it returns says whether the answer is still of use. */
    begin(): () => boolean {
      const own = ++newest
      const from = place()
      return () => own === newest && place() === from
    },
    /** Wants no answer any more: the user has given up, or the screen is gone. */
    drop: () => void newest++,
  }
}
