import type { LoadFailure } from '#runtime/types'

type GetLang = (text: string) => string

/** Replaces the content of a page by a notice. Its button does what `again` says. */
const drawNotice = (reason: string, again: string, getLang: GetLang) => `
  const make = (tag, textContent, style) => {
    const element = Object.assign(document.createElement(tag), { textContent })
    element.style.cssText = style
    return element
  }
  const main = make('main', '', 'position:fixed;inset:0;display:flex;flex-direction:column;align-items:center;' +
    'justify-content:center;gap:8px;font:14px/1.6 system-ui,sans-serif;color:#1d2129;background:#fff')
  const retry = make('button', ${JSON.stringify(getLang('重新加载'))}, 'border:0;padding:4px 8px;font:inherit;color:#2558b8;background:none;cursor:pointer')
  retry.onclick = ${again}
  main.append(
    make('div', ${JSON.stringify(getLang('页面加载失败'))}, 'font-size:16px'),
    make('small', ${JSON.stringify(reason)}, 'color:#616876'),
    retry,
  )
  document.head.replaceChildren(...document.querySelectorAll('meta[name=theme-color]'))
  document.documentElement.style.overflow = 'hidden'
  document.body.replaceChildren(main)`

/**
 * Tells the user in the page that it did not load. A page with a bridge covers itself. The browser's own page about a
 * failure has none and speaks another language, so that its content is replaced.
 */
export const failureNotice = ({ code, description, url }: LoadFailure, getLang: GetLang) => `(() => {
  const cover = globalThis.korvane?.errMash
  if (cover) return cover.show(${JSON.stringify({
    errorCode: code,
    errorDescription: description,
    title: getLang('页面加载失败'),
    again: getLang('重新加载'),
  })})
  if (location.protocol !== 'chrome-error:') return
  ${drawNotice(`${description} (${code})`, `() => location.assign(${JSON.stringify(url)})`, getLang)}
})()`

/**
 * The same in an empty page, in the place of one that has crashed. Ends when the user wants that one again. With its
 * own page the window lost what moves it.
 */
export const crashNotice = (reason: string, getLang: GetLang, isHandle: boolean) => `new Promise(done => {
  ${drawNotice(reason, '() => done()', getLang)}
  if (!${isHandle}) return
  main.style.setProperty('app-region', 'drag')
  retry.style.setProperty('app-region', 'no-drag')
})`
