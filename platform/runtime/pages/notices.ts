import type { Core } from '#runtime/core'
import type { NoticeContent } from '#runtime/messages/messageForm'
import { isPackageAddress } from '#runtime/requests/packages'
import { ShownPage } from '#runtime/pages/page'
import type { Notice, Page } from '#runtime/types'

/** Two lines, as desktops show few. */
const longestText = 80

/** Under the client's name stands whose page it is, or anybody could speak for the client. */
function signed(page: Page, content: NoticeContent): NoticeContent {
  if (page.kind === 'own' || isPackageAddress(page.url)) return content
  const { host, protocol } = new URL(page.url)
  // a long text would push out what stands below it
  const text = content.body.length > longestText ? `${content.body.slice(0, longestText)}…` : content.body
  return { ...content, body: [text.replace(/\s+/g, ' '), host || protocol].filter(Boolean).join('\n') }
}

/** Shows the notices of pages on the desktop, and tells the pages what becomes of them. */
export function takeNotices({ messages, desktop }: Core) {
  const open = new Map<string, Notice>()

  const mayNotify = async (page: Page) => {
    if (!(page instanceof ShownPage)) return false
    const request = { page, permission: 'notifications', name: 'notifications', url: page.url } as const
    return page.kind === 'own' || (await page.session.mayHave(request))
  }

  const show = async (page: Page, id: string, content: NoticeContent) => {
    const key = `${page.id} ${id}`
    const tell = (what: string) => page.send('runtime:notice', id, what)
    if (!(await mayNotify(page))) return tell('error')
    const notice = desktop.notifications.show(signed(page, content))
    open.set(key, notice)
    notice.on('click', () => {
      void page.window?.show()
      tell('click')
    })
    const end = (what: string) => {
      open.delete(key)
      tell(what)
    }
    notice.once('closed', () => end('close'))
    notice.once('failed', () => end('error'))
    tell('show')
  }

  messages.handle('runtime:mayNotify', mayNotify)
  messages.on('runtime:notify', (page, id: string, content: NoticeContent) => void show(page, id, content))
  messages.on('runtime:endNotice', (page, id: string) => open.get(`${page.id} ${id}`)?.close())
}
