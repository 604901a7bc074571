/*
 * Builds whole HTML documents with their styles and scripts inlined. `companyPage` makes a route
 * whose page is drawn in the browser by its code, while `page` fills in the markup on the server
 * and sends no script. Both go through `documentOf`, which finds the texts for the language.
 */
import base from '../../../packages/web/base/theme/base.css?raw'
import variables from '../../../packages/web/base/theme/variables.css?raw'
import element from '../http/element.js?raw'
import type { Call } from '../http/call'
import { escaped } from '../http/markup'
import { html } from '../http/reply'
import { open } from '../http/routes'
import face from '../http/face.js?raw'
import days from './days.js?raw'
import look from './look.css?raw'
import parts from './parts.js?raw'
import { type Translate, languageOf, languageToRead, translator } from './language'
import { textsFor } from './texts/index'
import times from './times.js?raw'

interface Parts {
  /**
   * A key into the texts; one that is not found there is shown as it is.
   */
  title: string
  language?: string
  style?: string
  body?: string
  code?: string
}

/**
 * The title is escaped here, but `body`, `style` and `code` go in as they stand, so callers escape
 * what they put into markup.
 */
function documentOf({ title, language = '', style = '', body = '', code }: Parts) {
  const { tag, texts } = textsFor(language)
  // The texts come first because parts.js reads them as it starts, and the page's code last
  // because it uses what the scripts before it define.
  const scripts =
    code &&
    `<script type="application/json" id="texts">${JSON.stringify(texts)}</script>
<script>${element}${face}${times}${days}${parts}${code}</script>`
  return html(`<!doctype html>
<html lang="${tag}">
<meta charset="utf-8">
<title>${escaped(texts[title] ?? title)}</title>
<link rel="icon" href="/static/icons/building.svg">
<style>${variables}${base}${look}${style}</style>
<body>${body}${scripts ?? ''}
</html>
`)
}

/** A page of the company: its code draws it with the parts that all of them share. */
export const companyPage = (
  title: string,
  code: string,
  style?: string,
  languageIn: (call: Call) => string = call => languageOf(call),
) => open(call => documentOf({ title, code, style, language: languageIn(call) }))

/** A page that says one thing, in markup. */
export function page(call: Call, title: string, contentIn: (t: Translate) => string) {
  const language = languageToRead(call)
  const t = translator(language)
  // The title goes on untranslated, since `documentOf` looks it up itself.
  return documentOf({
    title,
    language,
    body: `<header class="bar"><h1>${escaped(t(title))}</h1></header><main><div class="box"><div class="content">${contentIn(t)}</div></div></main>`,
  })
}
