import base from '../../../../packages/web/base/theme/base.css?raw'
import variables from '../../../../packages/web/base/theme/variables.css?raw'
import page from './page.css?raw'
import code from './page.js?raw'

/** One file, with the client's own look. */
export const secretaryDocument = () => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>智能体</title>
<style>${variables}${base}${page}</style>
<body>
<script>${code}</script>
</html>
`
