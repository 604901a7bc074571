import { type Call } from '../http/call'
import { open } from '../http/routes'
import { page } from '../pages/companyPage'

/** Who the page takes its visitor for. */
function visitorOf(call: Call): string {
  try {
    return call.backend.people.get(call.member)?.name ?? ''
  } catch {
    return ''
  }
}

/** A page that says for whom it is, with buttons that tell the client something. */
export const plainPage = (title: string, messages: Record<string, object> = {}, content = '') =>
  open(call => {
    const visitor = visitorOf(call)
    const buttons = Object.entries(messages).map(
      ([name, message]) =>
        `<button onclick='korvane.sendToWindow(${JSON.stringify(message).replaceAll("'", '&#39;')})'>${name}</button> `,
    )
    const greeting = visitor ? `${visitor}，您好。` : '您尚未登录。'
    return page(title, `<p>${greeting}${call.text('messageTaskId')}</p>${buttons.join('')}${content}`)
  })
