import { type Routes } from '../../http/routes'
import { plainPage } from '../webPages'
import { linkWarning } from './linkWarning'

const address = `
  <button onclick="korvane.sendToWindow({ type: 'openByMultiTabs', url: location.origin })">在外面打开</button>
  <p style="overflow-wrap: anywhere"></p>
  <script>document.querySelector('p:last-of-type').textContent = location.href</script>`

/** Of the group that a client has named in the page's address. */
const library = { dirId: '0', fromId: '', dataFrom: 2, navigation: [{ title: '群文件' }] }

/** Everything that a page beside a chat may ask of the client. */
const sidePage = (title: string) =>
  plainPage(
    title,
    {
      刷新群应用: { type: 'REFRESH_APP_LIST' },
      刷新置顶卡片: { type: 'REFRESH_APP_POST' },
      刷新服务列表: { type: 'REFRESH_CERTIFY_COUNT' },
      上传文件: { type: 'FILE_UPLOADFILE', ...library },
      上传文件夹: { type: 'FILE_UPLOADFOLDER', ...library },
      关闭: { type: 'close' },
    },
    address,
  )

export const pageRoutes: Routes = {
  'GET /zul-wh/groupapp/index.html': sidePage('群应用'),
  'GET /zul-wh/robot/index.html': sidePage('群机器人'),
  'GET /zul-wh/robotMarket/pc/index.html': plainPage('机器人市场'),
  'GET /zul-wh/setting/index.html': linkWarning,
}
