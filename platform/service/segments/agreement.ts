import { html } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'

const page = (title: string, text: string) =>
  open(() =>
    html(
      `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>${title}</title>` +
        `<body style="font:15px/1.8 system-ui;max-width:640px;margin:48px auto;padding:0 24px;color:#1f2329">` +
        `<h1 style="font-size:22px">${title}</h1><p>${text}</p></html>`,
    ),
  )

const routes: Routes = {
  'GET /register.html': page(
    '注册协议',
    '这是在您自己的电脑上运行的本地服务，供试用和开发。账号、消息和文件都只保存在本机。',
  ),
  'GET /quendalPrivacy.html': page(
    '隐私协议',
    '本地服务不向外发送任何数据；删除它的数据文件，即删除全部内容。',
  ),
}

/** What a new user agrees to. */
export const agreement = portal('/agreement', routes)
