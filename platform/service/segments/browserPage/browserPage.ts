import base from '../../../../packages/web/base/theme/base.css?raw'
import variables from '../../../../packages/web/base/theme/variables.css?raw'
import type { Call } from '../../http/call'
import { escaped } from '../../http/markup'
import { html } from '../../http/reply'
import code from './page.js?raw'

const style = `
  body { padding: 24px 32px; overflow: auto; font: 14px/22px var(--fs-font); user-select: text }
  h1 { margin: 0 0 4px; font-size: 20px; line-height: 28px }
  h2 { margin: 24px 0 8px; font-size: 14px }
  button { margin: 0 8px 8px 0; padding: 0 12px; height: 28px; border: 1px solid var(--fs-line-strong);
    border-radius: 6px; background: var(--fs-bg-pane); cursor: pointer }
  button:hover { background: var(--fs-hover) }
  #film { display: grid; place-items: center; width: 320px; height: 120px; color: #fff; background: #26406e }
  pre { overflow-wrap: anywhere; white-space: pre-wrap; color: var(--fs-text-3) }`

/** A page to try a browser with: windows, messages to the client, full screen, downloads, titles and icons. */
export function browserPage(call: Call) {
  const title = escaped(call.text('title') || '浏览器试验页')
  return html(`<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>${title}</title>
<link rel="icon" href="/static/icons/${encodeURIComponent(call.text('icon') || 'flask')}.svg">
<style>${variables}${base}${style}</style>
<body><h1>${title}</h1><main></main>
<h2>收到的消息</h2><pre id="heard"></pre><h2>会话存储</h2><pre id="stored"></pre>
<script>${code}</script></html>`)
}
