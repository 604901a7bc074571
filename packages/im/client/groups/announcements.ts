import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import type { GroupRecords } from './records'

interface Announcement {
  /** The group's id. */
  to: string
  announceId?: string
  content?: string
  /** Stands on top of the chat. */
  showTop?: boolean
  /** Tells every member. */
  atAllUser?: boolean
}

interface Page {
  to: string
  page?: number
  pageSize?: number
}

/** The announcements of a group. Its address, not its id, comes back in `id`. */
export function groupAnnouncements(chat: KWIMChat, { addressOf }: GroupRecords) {
  const { http, own, withToken } = imService(chat)

  const post = (path: string, body?: object) => http.post<Record<string, unknown>>(path, body, withToken())

  const inGroup = <Options extends { to: string }, Result>(
    run: (id: string, options: Options) => Promise<Result>,
  ) => operation((options: Options) => options.to && run(addressOf(options.to), options))

  return {
    setGroupAnnouncement: inGroup(async (id, { content = '' }: Announcement) => {
      await post(own`rooms/${id}/announcement`, { content })
      return { id, content }
    }),
    topPublishAnnounce: inGroup(async (id, { content = '', showTop = false }: Announcement) => {
      await post(own`rooms/${id}/topPublishAnnounce`, { content, showTop })
      return { id, content, showTop }
    }),
    topAnnounce: inGroup(async id => {
      await post(own`rooms/${id}/topAnnounce`)
      return { id }
    }),
    cancelTopAnnounce: inGroup(async id => {
      await post(own`remove/rooms/${id}/cancel/cancelTopAnnounce`)
      return { id }
    }),
    queryAnnouncePage: inGroup((id, { page: start = 0, pageSize: size = 20 }: Page) =>
      http.get<Record<string, unknown>>(own`rooms/${id}/queryAnnouncePage`, withToken({ start, size })),
    ),
    delAnnounce: inGroup(async (id, { announceId = '' }: Announcement) => {
      await post(own`rooms/${id}/delAnnounce`, { announceId })
      return { id }
    }),
    addAnnounce: inGroup((id, { content = '', showTop = false }: Announcement) =>
      post(own`rooms/${id}/addAnnounce`, { content, showTop, atAllUser: true }),
    ),
    updAnnounce: inGroup((id, { content = '', showTop = false, announceId = '', atAllUser }: Announcement) =>
      post(own`rooms/${id}/updAnnounce`, { content, showTop, announceId, atAllUser }),
    ),
  }
}
