import { type Routes, open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

const routes: Routes = {
  'GET /register.html': open(call =>
    page(
      call,
      '注册协议',
      t =>
        `<p>${t('这是在您自己的电脑上运行的本地服务，供试用和开发。账号、消息和文件都只保存在本机。')}</p>`,
    ),
  ),
  'GET /quendalPrivacy.html': open(call =>
    page(
      call,
      '隐私协议',
      t => `<p>${t('本地服务不向外发送任何数据；删除它的数据文件，即删除全部内容。')}</p>`,
    ),
  ),
}

/** What a new user agrees to. */
export const agreement = portal('/agreement', routes)
