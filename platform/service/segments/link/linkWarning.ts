import { open } from '../../http/routes'
import { page } from '../../pages/companyPage'

/** Stands between a link that nobody has vouched for and the page behind it. Its address says which, and how bad. */
export const linkWarning = open(() =>
  page(
    '链接安全提醒',
    `<p id="verdict"></p><p id="address" style="overflow-wrap:anywhere"></p><a target="_blank" hidden>继续访问</a>
<script>
const [path, query] = location.hash.split('?')
const address = new URLSearchParams(query).get('referrerUrl') ?? ''
const isBlocked = path.endsWith('/abort')
document.querySelector('#verdict').textContent = isBlocked
  ? '该链接存在安全风险，已停止访问。'
  : '即将离开本客户端，请确认链接来源可信，不要在打开的页面中输入账号和密码。'
document.querySelector('#address').textContent = address
const link = document.querySelector('a')
link.hidden = isBlocked || !/^https?:/i.test(address)
if (!link.hidden) link.href = address
</script>`,
  ),
)
