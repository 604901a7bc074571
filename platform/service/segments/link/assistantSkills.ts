/*
 * Shows and changes whether text files sent to a group get a summary. The page's checkbox posts to
 * the update route, which stores the choice through `changeRules`; getInfo and the next page load
 * read it back with `sumsUp`.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import { page } from '../../pages/companyPage'
import type { Translate } from '../../pages/language'
import { groupOf } from './groupOf'
import { changeRules } from './groups'

/**
 * The setting is stored as a negative, so a group that has never chosen counts as having
 * summaries.
 */
const sumsUp = (call: Call) => !groupOf(call).settings.hasNoSummaries

/** The page tells what is chosen as soon as it is. */
const choice = (call: Call) => (t: Translate) =>
  `
<label><input type="checkbox" ${sumsUp(call) ? 'checked' : ''}> ${t('文档摘要')}</label>
<p>${t('群内发送的文本文件会附上摘要。')}</p>
<script>
document.querySelector('input').onchange = ({ target }) =>
  fetch('/sorrel-ec-link/digitalConfig/pc/update', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ gid: ${groupOf(call).gid}, documentSummary: Number(target.checked) }),
  })
</script>`

/** What the assistant of a large group does there. */
export const skillRoutes: Routes = {
  'GET /digitalConfig/mobile/getInfo': call => ({ documentSummary: Number(sumsUp(call)) }),
  'POST /digitalConfig/pc/update': call => {
    // Only '1' leaves summaries on; any other value, or none, stores `hasNoSummaries: true`.
    changeRules(call, groupOf(call).id, { hasNoSummaries: call.text('documentSummary') !== '1' })
    return {}
  },
  'GET /rest/common/url/getGroupSkill': call => page(call, '超级群助理技能管理', choice(call)),
}
