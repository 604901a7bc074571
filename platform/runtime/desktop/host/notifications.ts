/*
 * Shows notices through the host and keeps the open ones by number, so that the host's events find
 * their notice. One that is closed, cannot be shown or loses its host leaves the map and hears no
 * later events.
 */
import type { Host } from '#runtime/desktop/host/host'
import { Emitter } from '#runtime/emitter'
import type { Notice, Notifications } from '#runtime/types'

class HostNotice extends Emitter<{ click: []; closed: []; failed: [Error] }> implements Notice {
  constructor(readonly close: () => void) {
    super()
  }
}

export function createNotifications(host: Host): Notifications {
  let lastId = 0
  const open = new Map<number, HostNotice>()
  // Removed before the event goes out, so a second end for the same id emits nothing.
  const end = (id: number) => {
    const notice = open.get(id)
    open.delete(id)
    notice?.emit('closed')
  }
  host.on('notice', ({ id, what }) => (what === 'click' ? open.get(id)?.emit('click') : end(id)))
  // A new host shows none of them any more.
  host.keep(() => [...open.keys()].forEach(end))
  return {
    show({ title, body, silent = false }) {
      const id = ++lastId
      // This only asks; 'closed' comes when the host tells of it.
      const notice = new HostNotice(() => host.tell('closeNotice', { id }))
      open.set(id, notice)
      host.call('showNotice', { id, title, body, silent }).catch((error: Error) => {
        open.delete(id)
        notice.emit('failed', error)
      })
      return notice
    },
  }
}
