import { isDeepStrictEqual } from 'node:util'
import type { NotificationInvokes, NotificationRequest } from '#constant/channels/desktop'
import type { Bounds } from '#constant/records'
import { windowActions } from '#main/actions/window'
import { normalizeWindowHeight, notificationGeometry } from '#main/notifications/geometry'
import { type CustomNotification, notificationOf } from '#main/notifications/item'
import { originOf } from '#main/notifications/origin'
import { createPopUpWindow } from '#main/notifications/popUpWindow'
import { createSeenNotices } from '#main/notifications/seenNotices'
import { createSystemNotices } from '#main/notifications/systemNotices'
import { isMac } from '#main/platform'
import type { Shell } from '#main/types'
import { whileUserRests } from '#main/windows/whileUserRests'

/** The window may still have to be made, which takes a while on a busy computer. */
const windowPatience = 10_000
/** A pop-up that has not drawn itself by then is left to the desktop's own notices. */
const readyPatience = 3000
/** A drag to the right by so much dismisses the pop-up, when it goes that much further aside than up or down. */
const dismissal = { distance: 110, slope: 1.5 }

interface Waiting {
  item: CustomNotification
  member: unknown
  /** The user worked in another window when it came. */
  isCall: boolean
}

type DragOffset = Parameters<NotificationInvokes['notification.custom.dragEnd']>[0]
type Answer = ReturnType<NotificationInvokes['notification.custom.show']>

const leadsAs = (one: CustomNotification, other: CustomNotification) =>
  one.senderWebContentsId === other.senderWebContentsId && isDeepStrictEqual(one.data, other.data)

/** Shows one notice at a time. Later ones wait, and one with a known tag takes the place of the earlier. */
export function createPopUps(shell: Pick<Shell, 'runtime' | 'windowManager' | 'loggers' | 'ctx'>) {
  const { runtime, loggers, ctx, windowManager } = shell
  const { logger } = loggers
  const origin = originOf(runtime)
  const seen = createSeenNotices(origin.release)
  const showBySystem = createSystemNotices(runtime.desktop.notifications, origin, logger)
  const popUp = createPopUpWindow(
    shell,
    () => current?.windowHeight ?? notificationGeometry.WINDOW_MIN_HEIGHT,
  )

  if (!isMac) {
    const open = () => popUp.open().catch((error: unknown) => logger.error('创建通知窗口失败', { error }))
    whileUserRests(runtime.desktop.power, open).plan()
  }

  let current: CustomNotification | undefined
  let queue: Waiting[] = []
  let timer: NodeJS.Timeout | undefined
  let dragOrigin: Bounds | undefined

  const memberId = () => ctx.userInfo?.member_id
  const isAtWindowOf = ({ senderWebContentsId }: CustomNotification) => {
    const window = windowManager.fromWebContentsId(senderWebContentsId)
    return window !== undefined && windowActions['win-isFocused'](window)
  }

  /** Nobody need call a user who is back, and what waited for somebody who has signed out goes with him. */
  function isStale({ item, member, isCall }: Waiting) {
    if (member !== memberId()) return true
    if (!isCall || !isAtWindowOf(item)) return false
    origin.release(item)
    return true
  }

  /** It stays where the hand has drawn it. */
  const place = async () => void (dragOrigin || (await popUp.place()))

  async function render(item: CustomNotification) {
    current = item
    const awaitNext = (patience: number) => {
      clearTimeout(timer)
      timer = setTimeout(() => giveUp(item, '通知窗口未就绪'), patience)
    }
    awaitNext(windowPatience)
    try {
      const window = await popUp.open()
      if (item !== current) return
      await place()
      const { id, title, message, icon, data, senderWebContentsId, callbackId } = item
      const card = { id, title, message, icon, data, senderWebContentsId, callbackId }
      if (item !== current) return
      awaitNext(readyPatience)
      window.webContents.send('notification.custom.render', card)
    } catch (error) {
      giveUp(item, error)
    }
  }

  function showNew(item: CustomNotification) {
    dragOrigin = undefined
    void render(item)
  }

  function replace(shown: CustomNotification, item: CustomNotification) {
    const isSame = leadsAs(shown, item)
    if (isSame || !seen.has(shown.id)) origin.release(shown)
    if (!isSame) return showNew(item)
    item.id = shown.id
    seen.renew(item)
    void render(item)
  }

  function giveUp(item: CustomNotification, error: unknown) {
    if (item !== current) return
    logger.error('自定义通知展示失败，降级处理', { error })
    showBySystem(item, () => showAgain(item))
    close({ notifyOrigin: false })
  }

  /** Not every desktop shows notices. The window may have been late, and not broken. */
  function showAgain(item: CustomNotification) {
    if (item.isRepeated) return origin.release(item)
    item.isRepeated = true
    add(item)
  }

  function add(item: CustomNotification) {
    if (current) queue.push({ item, member: memberId(), isCall: !isAtWindowOf(item) })
    else showNew(item)
  }

  function close({ notifyOrigin = true } = {}) {
    clearTimeout(timer)
    dragOrigin = undefined
    const closed = current
    current = undefined
    seen.clear(closed)
    if (closed && notifyOrigin) origin.release(closed)
    const window = popUp.find()
    window?.webContents.send('notification.custom.hide')
    void window?.hide()
    queue = queue.filter(each => !isStale(each))
    const next = queue.shift()
    if (next) showNew(next.item)
  }

  /** `id`: of the notice that the pressed page showed, where it says so. It may have gone since. */
  const meantBy = (id = current?.id) =>
    id !== undefined && (id === current?.id || seen.has(id)) ? seen.meant() : undefined

  return {
    showNotification(request: NotificationRequest, pageId: number): Answer {
      const item = notificationOf(request, pageId)
      const { id, tag } = item
      if (isMac) {
        showBySystem(item, () => origin.release(item))
        return { id, mode: 'show' }
      }
      if (tag && current?.tag === tag) {
        replace(current, item)
        return { id, mode: 'replace' }
      }
      const waiting = tag ? queue.find(({ item: other }) => other.tag === tag) : undefined
      if (waiting) {
        origin.release(waiting.item)
        waiting.item = item
        return { id, mode: 'replace' }
      }
      const mode = current ? 'queue' : 'show'
      add(item)
      return { id, mode }
    },

    closeActiveNotification(id?: string) {
      if (!current || meantBy(id) !== current) return false
      close()
      return true
    },
    clickActiveNotification(id?: string) {
      const meant = meantBy(id)
      if (!meant) return false
      origin.tellClick(meant)
      close()
      return true
    },

    /** The page has drawn it. Its time runs from now on. */
    async ready({ id, height }: { id?: string; height: number }) {
      const item = current
      const window = popUp.find()
      if (!window || !item || (id && id !== item.id)) return
      clearTimeout(timer)
      timer = setTimeout(close, item.duration)
      item.windowHeight = normalizeWindowHeight(height)
      await place()
      if (item === current) await window.show()
      if (item === current) seen.add(item)
      // It may have been closed while it came up.
      if (!current) await window.hide()
    },

    dragMove({ offsetX }: DragOffset) {
      const native = popUp.find()?.nativeWindow
      if (!native) return
      dragOrigin ??= { ...native.bounds }
      void native.setBounds({ ...dragOrigin, x: dragOrigin.x + Math.max(0, Math.round(offsetX)) })
    },
    /** Whether it dismissed the pop-up. */
    async dragEnd({ offsetX, offsetY }: DragOffset) {
      const native = popUp.find()?.nativeWindow
      const start = dragOrigin
      dragOrigin = undefined
      if (!native) return false
      const aside = Math.max(0, Math.round(offsetX))
      if (aside >= dismissal.distance && aside > dismissal.slope * Math.abs(Math.round(offsetY))) {
        close()
        return true
      }
      if (start) await popUp.place()
      return false
    },
  }
}
