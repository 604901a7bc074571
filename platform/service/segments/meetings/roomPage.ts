/*
 * Builds the two live pages of a seat: one shows a meeting and its people, the other casts a
 * screen. Both hand their markup and a piece of browser script to `livePage`, which adds the
 * style, the leave button's action and a loop that asks the seat for its state. Each new state
 * goes to the page's own `draw`. The server therefore renders just the frame, and what changes is
 * filled in by the browser.
 */
import { escaped } from '../../http/markup'
import { html } from '../../http/reply'
import type { Seat } from '../../meetings/rooms'
import { translator } from '../../pages/language'
import { textsFor } from '../../pages/texts/index'

/**
 * Groups digits by three for reading: `123456789` becomes `123 456 789`. The lookahead asks for
 * another digit, so no blank is left at the end.
 */
const grouped = (code: string) => code.replace(/(\d{3})(?=\d)/g, '$1 ')

/**
 * A hidden form keeps its place through `visibility`, because its `flex: 1` is what holds the
 * footer at the bottom of the page.
 */
const style = `
  :root { color-scheme: light dark; --line: #dfe1e5; --soft: #646a73; --card: #f5f6f7 }
  @media (prefers-color-scheme: dark) { :root { --line: #3a3d42; --soft: #a0a4ab; --card: #2a2c30 } }
  body { font: 14px/1.6 system-ui, sans-serif; margin: 0; height: 100vh; display: flex; flex-direction: column }
  header, footer { padding: 16px 24px; display: flex; gap: 12px; align-items: center }
  header { display: block; border-bottom: 1px solid var(--line) }
  footer { border-top: 1px solid var(--line); justify-content: flex-end }
  h1 { font-size: 16px; margin: 0 } p { margin: 0; color: var(--soft); font-size: 12px }
  form { flex: 1; padding: 16px 24px } form[hidden] { display: block; visibility: hidden }
  input { font: inherit; padding: 4px 8px; margin-right: 8px }
  ul { flex: 1; overflow: auto; list-style: none; margin: 0; padding: 16px 24px; display: grid; gap: 12px;
    grid-template-columns: repeat(auto-fill, minmax(140px, 1fr)); align-content: start }
  li { background: var(--card); border-radius: 8px; height: 90px; display: grid; place-content: center; font-size: 16px }
  button { font: inherit; padding: 4px 16px; border: 1px solid var(--line); border-radius: 6px; background: none;
    color: inherit; cursor: pointer }
  button.leave { background: #d9363e; border-color: #d9363e; color: #fff }`

interface Live {
  title: string
  language: string
  content: string
  /** Makes the function `draw`, which gets each new state. */
  code: string
}

/**
 * `content` and `code` are inserted as they are, so callers must escape what they put there; the
 * title is escaped here. The content needs an element of class `leave`, and the code must define
 * `draw` before `follow` runs. The loop starts with version -1 and sends back the last version it
 * saw. After a success it asks again at once, so the pace rests on how the state is answered;
 * after a failure it waits a second and keeps its version.
 */
const livePage = ({ id }: Seat, { title, language, content, code }: Live) =>
  html(`<!doctype html><html lang="${textsFor(language).tag}"><meta charset="utf-8"><title>${escaped(title)}</title>
<style>${style}</style>
${content}
<script>
  const seat = '/meeting-sdk/seats/${id}'
  // begun in a page: there is no window of the client's that would close, or invite others
  const isCall = location.hash === '#call'
  const tell = (what, body) =>
    fetch(seat + '/' + what, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body ?? {}),
    })
  document.querySelector('.leave').onclick = () => tell('leave')
  ${code}
  async function follow() {
    for (let known = -1; ; ) {
      try {
        const state = await (await fetch(seat + '/state?known=' + known)).json()
        known = state.version
        if (state.hasLeft) return isCall && history.back()
        draw(state)
      } catch {
        await new Promise(done => setTimeout(done, 1000))
      }
    }
  }
  follow()
</script></html>`)

/** Names the meeting and who is in it, and keeps up with both. */
export function roomPage(seat: Seat, language: string) {
  const { code, host, title: planned } = seat.room
  const t = translator(language)
  // A planned title wins; an empty one gives way to a title made from the host's name.
  const title = planned || t('{name}的快速会议', { name: host })
  // Names enter the list through `textContent`, so markup in a name shows as text. They are put
  // into the phrases by a function, since a plain replacement string would give `$&` in a name a
  // special meaning. The texts go through `JSON.stringify` to become valid script literals.
  return livePage(seat, {
    title,
    language,
    content: `<header><h1>${escaped(title)}</h1>
  <p>${t('会议号')} ${grouped(code)} · ${t('本地会议，不传输声音和画面')}</p></header>
<ul aria-label="${t('参会人')}"></ul>
<footer><button class="invite">${t('邀请')}</button><button class="leave">${t('离开会议')}</button></footer>`,
    code: `const invite = document.querySelector('.invite')
  invite.hidden = isCall
  invite.onclick = () => tell('invite')
  const entry = name => Object.assign(document.createElement('li'), { textContent: name })
  const absent = (names, words) => names.map(name => words.replace('{name}', () => name))
  const draw = ({ people, ringing, invited }) =>
    document.querySelector('ul').replaceChildren(
      ...[
        ...people,
        ...absent(ringing, ${JSON.stringify(t('{name}，呼叫中…'))}),
        ...absent(invited, ${JSON.stringify(t('{name}，已邀请'))}),
      ].map(entry),
    )`,
  })
}

/** Names the room that shows the screen, or asks for its code. */
export function castPage(seat: Seat, language: string) {
  const t = translator(language)
  const [title, codeName] = [t('投屏'), t('投屏码')]
  // The heading starts empty and is filled by the first `draw`. With an empty `receiver` the form
  // for the code is shown; once a room is named, the form is hidden and the heading names the
  // room. A wrong code changes no state, so its message is taken from the reply of `cast` and put
  // into the status line.
  return livePage(seat, {
    title,
    language,
    content: `<header><h1></h1><p>${t('本地投屏，不传输声音和画面')}</p></header>
<form><input name="code" aria-label="${codeName}" placeholder="${codeName}" autocomplete="off" autofocus><button>${t('开始投屏')}</button>
  <p role="status"></p></form>
<footer><button class="leave">${t('停止投屏')}</button></footer>`,
    code: `const form = document.querySelector('form')
  form.onsubmit = async event => {
    event.preventDefault()
    const reply = await tell('cast', { code: form.code.value })
    const { message } = (await reply.json()) ?? {}
    document.querySelector('[role=status]').textContent = message ?? ''
  }
  const draw = ({ receiver }) => {
    form.hidden = Boolean(receiver)
    document.querySelector('h1').textContent = receiver
      ? ${JSON.stringify(t('正在投屏到{name}'))}.replace('{name}', () => receiver)
      : ${JSON.stringify(title)}
  }`,
  })
}
