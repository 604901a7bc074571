import type { Call } from '../../http/call'
import { Refusal, Reply } from '../../http/reply'
import { type Routes, open } from '../../http/routes'

/** What a member may choose beside the client's own look, with the colour of the company's own themes. */
const themes = { default: '', defaultDark: '', lake: '#1d6468', plum: '#6b3f87' }
type Code = keyof typeof themes

const isTheme = (code: string): code is Code => Object.hasOwn(themes, code)

/** As clients read it. By the word "designtokens" they find the sheet that another one replaces. */
export function themeOf({ backend, member }: Call) {
  const code = backend.records.list(member, 'theme')[0]?.code ?? 'default'
  const sheet = isTheme(code) && themes[code] ? `${backend.url}/static/themes/designtokens-${code}.css` : ''
  return { pcEnable: code !== 'default', currentTheme: code, theme: sheet, textColor: sheet && '#ffffff' }
}

export const themeRoutes: Routes = {
  'POST /workbench/theme': call => {
    const code = call.text('code')
    if (!isTheme(code)) throw new Refusal(400, '没有这个主题')
    call.backend.records.replace(call.member, 'theme', [{ code }])
    return themeOf(call)
  },
}

export const themeSheets: Routes = {
  'GET /themes/:file': open(({ params }) => {
    const code = /^designtokens-(\w+)\.css$/.exec(params.file ?? '')?.[1] ?? ''
    if (!isTheme(code)) throw new Refusal(404, '没有这个主题', undefined, 404)
    const sheet = `:root { --plet-color-primary: ${themes[code]}; }`
    return new Reply(200, sheet, { 'Content-Type': 'text/css; charset=utf-8' })
  }),
}
