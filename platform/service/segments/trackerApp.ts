/**
 * Builds a self-contained page with a form for a title and a description. The script fills both
 * fields from the `param` of the `apiready` event, with an empty text for what is absent, and lets
 * the second button close the app through `korvane`. Submitting is kept from reloading the page
 * and writes a fixed line into `output`. The script has to stand after the form in the document,
 * because it looks up `#close` and the form as soon as it runs.
 */
const script = `
document.addEventListener('apiready', ({ detail: { param } }) => {
  document.querySelector('#summary').value = param.summary ?? ''
  document.querySelector('#description').value = param.description ?? ''
})
document.querySelector('#close').addEventListener('click', () => korvane.cmd('close-app'))
document.querySelector('form').addEventListener('submit', event => {
  event.preventDefault()
  document.querySelector('output').textContent = '已创建 XH-1205'
})
`

const style = `
body { margin: 0; padding: 16px; font: 14px/22px system-ui; color: #1d2129; background: #fff }
label { display: block; margin-bottom: 12px; color: #616876; font-size: 12px }
input, textarea { box-sizing: border-box; width: 100%; padding: 6px 8px; border: 1px solid #d0d4db; border-radius: 6px; font: 14px/22px system-ui }
button { height: 28px; padding: 0 16px; border: 0; border-radius: 6px; background: #d9363e; color: #fff }
#close { background: #f2f3f5; color: #1d2129 }
`

/** The tracker's form for an issue that was begun in a chat. */
export const trackerDocument = (): string => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8" />
<title>新建问题</title>
<style>${style}</style>
<form>
  <label>标题<input id="summary" required /></label>
  <label>描述<textarea id="description" rows="14"></textarea></label>
  <button>创建</button> <button type="button" id="close">关闭</button> <output></output>
</form>
<script>${script}</script>
</html>`
