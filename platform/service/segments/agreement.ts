/*
 * Serves the registration agreement and the privacy terms as pages under /agreement, and builds
 * the links to them for the sign-in page. Routes and links both come from the one table of
 * clauses, whose keys become the file names in the addresses, so the two stay in step.
 */
import type { Call } from '../http/call'
import { type Routes, open, portal } from '../http/routes'
import { page } from '../pages/companyPage'
import { languageOf, translatorFor } from '../pages/language'

const clauses = {
  register: {
    title: '注册协议',
    paragraphs: [
      '账号由您的企业开通，仅供本人使用。请妥善保管密码；离开企业后，账号即停用。',
      '请遵守法律和企业的制度，不发送违法、侵权或骚扰他人的内容。',
      '工作中的消息、文件和资料属于企业，未经许可请不要带出。',
      '这是在您自己的电脑上运行的本地服务，供试用和开发。账号、消息和文件都只保存在本机。',
    ],
  },
  quendalPrivacy: {
    title: '隐私协议',
    paragraphs: [
      '为了让您登录、让同事找到您，我们使用您的姓名、手机号、邮箱、部门和职务。',
      '为了让您在每台设备上接着工作，我们保存您的消息、文件和设置。',
      '本地服务不向外发送任何数据；删除它的数据文件，即删除全部内容。',
    ],
  },
}

const clausePage = ({ title, paragraphs }: { title: string; paragraphs: string[] }) =>
  open(call => page(call, title, t => paragraphs.map(text => `<p>${t(text)}</p>`).join('')))

/** As the sign-in page names and opens them, in the language in which it asks. */
export function clausesFor(call: Call) {
  const [t, language] = [translatorFor(call), languageOf(call)]
  // The key register gives type 2 and another key type 1, so renaming register would change its
  // type too. For zh_CN the name is keyed zh_cn, while the locale in the address keeps its
  // capitals.
  return Object.entries(clauses).map(([name, { title }]) => ({
    type: name === 'register' ? 2 : 1,
    name: JSON.stringify({ [language.toLowerCase()]: t(title) }),
    url: `${call.backend.url}/agreement/${name}.html?locale=${language}`,
  }))
}

const routes: Routes = Object.fromEntries(
  Object.entries(clauses).map(([name, clause]) => [`GET /${name}.html`, clausePage(clause)]),
)

/** What a new user agrees to. */
export const agreement = portal('/agreement', routes)
