import base from '../../../packages/web/base/theme/base.css?raw'
import variables from '../../../packages/web/base/theme/variables.css?raw'
import face from './face.js?raw'
import element from './element.js?raw'

interface Page {
  title: string
  style: string
  code: string
  /** Stands there until the code has drawn something. */
  body?: string
}

/** One file, with the client's own look. Its code makes elements with `h`. */
export const clientPage = ({ title, style, code, body = '' }: Page) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>${title}</title>
<style>${variables}${base}${style}</style>
<body>
${body}
<script>${element}${face}${code}</script>
</html>
`
