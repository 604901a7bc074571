import type { Handed, WindowQuestion, WindowUse } from '#runtime/messages/messageForm'
import type { WindowDesk } from '#runtime/inPage/otherWindows'
import type { Port } from '#runtime/inPage/port'

/** A page that waits for another one does meanwhile what is asked of it, as both would do in one process. */
export function windowDesk(
  port: Port,
  answer: (page: number, use: WindowUse) => Handed | undefined,
): WindowDesk {
  let begun = 0
  const take = ({ number, from, use }: WindowQuestion) => {
    begun = number
    return answer(from, use) ?? {}
  }
  port.offer({
    useWindow(question: WindowQuestion) {
      // the shell has asked the page before, which may have another one's document now
      if (globalThis.origin !== question.origin) return { error: 'foreign' }
      return question.number > begun ? take(question) : undefined
    },
  })
  return {
    use(page, use) {
      let reply = port.sendSync('runtime:useWindow', begun, page, use) as Handed | WindowQuestion
      while ('number' in reply) {
        const answered = take(reply)
        reply = port.sendSync('runtime:answerWindow', begun, reply.number, answered) as typeof reply
      }
      return reply
    },
    lead: (page, address) => port.send('runtime:leadWindow', page, address),
  }
}
