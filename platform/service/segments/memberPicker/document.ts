import base from '../../../../packages/web/base/theme/base.css?raw'
import variables from '../../../../packages/web/base/theme/variables.css?raw'
import page from './page.css?raw'
import code from './page.js?raw'

/** One file, with the client's own look. */
export const pickerDocument = () => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>选择成员</title>
<style>${variables}${base}${page}</style>
<body>
<p class="empty">加载中...</p>
<script>${code}</script>
</html>
`
