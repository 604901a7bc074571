/*
 * Gathers lookups of single profiles and asks the service for many at once. `getBatchVCards` puts
 * an id and its callbacks into a queue, the queue hands `send` a batch, and `send` answers every
 * lookup in it from one request.
 */
import { errorText } from '#constant/errorText'
import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { LookupQueue, answerAll } from '../requests/lookupQueue'
import type { Callbacks, KWIMChat } from '../types'

const PAUSE = 1000

/** The profile of a user. */
export interface VCard {
  id: string
  username?: string
  name?: string
  photo?: string
  [field: string]: unknown
}

type Lookup = Callbacks<VCard | undefined>

export function vCards(chat: KWIMChat) {
  const { http, own, withToken } = imService(chat)
  const jidUtil = chat.getJIDUtil()

  async function fetchCards(ids: string[]): Promise<Map<string, VCard>> {
    const body = { userids: ids }
    const { list } = await http.post<{ list?: VCard[] | null }>(own`vcard/new`, body, withToken())
    const cards = recordsIn(list).map(card => ({ ...card, id: jidUtil.getID(card.username) ?? '' }))
    // Keyed by the id made from `username`, so that "0.zeq.drumlet" is found under the "0" that
    // was asked for.
    return new Map(cards.map(card => [card.id, card]))
  }

  /** What fails is told, and is tried again for this user. */
  async function send(lookups: Map<string, Lookup>) {
    const report = (message: string) => (err: unknown) => chat.log(message, 0, err)
    // Read before the request, because another user may have signed in by the time it ends.
    const asker = chat.getUserID()
    try {
      const cards = await fetchCards([...lookups.keys()])
      answerAll(
        lookups,
        ({ success }, id) => success?.(cards.get(id)),
        report('SuccessHandleBatchVCardsError.'),
      )
    } catch (reason) {
      answerAll(lookups, ({ error }) => error?.(errorText(reason)), report('ErrorHandleBatchVCardsError.'))
      // Rejecting is what keeps the batch in line for another try. It ends quietly when nobody was
      // signed in at the start or the user has changed since.
      if (asker && chat.getUserID() === asker) throw reason
    }
  }

  const limit = chat.getConfig().BETCH_MAXLIMIT.ROSTER
  const queue = new LookupQueue<Lookup>({ clock: chat.surroundings.clock, pause: PAUSE, limit, send })

  return {
    /** The card of one user; nothing when the service knows none. Who is asked for already gives an error. */
    getBatchVCards({ id, ...callbacks }: { id: string } & Lookup): void {
      // An empty id never enters the queue; like a repeated one it calls `error` without a reason.
      if (!id || !queue.add(id, callbacks)) callbacks.error?.()
    },
  }
}
