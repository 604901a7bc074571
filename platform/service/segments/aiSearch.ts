import { assistantId } from '../company/conversations'
import { open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

/** Answers under the search box. It tells the client how much room it wants. */
const answerPage = `<p id="question"></p>
<p>根据文库和业务单据，为你整理了三条相关内容。</p>
<button id="more">继续追问</button>
<script>
const query = new URLSearchParams(location.hash.slice(location.hash.indexOf('?')))
document.querySelector('#question').textContent = query.get('keyword')
document.querySelector('#more').onclick = () =>
  korvane.sendToWindow({ action: 'openAiSearchAgent', data: { withContext: true } })
korvane.sendToWindow({ action: 'setAiSearchWebCardHeight', data: 220 })
</script>`

/** The tenant's search agent, and the questions that it answers at once. */
export const aiSearch = portal('/ombra-apcom-search', {
  'GET /search/unified/api/getStaffId': ({ backend }) => ({
    staffId: assistantId.replace('ipa_', ''),
    figureUrl: `${backend.url}/static/icons/sparkles.svg`,
  }),
  'POST /search/unified/api/locate': call => ({
    queryAISearch: /[?？]$/.test(call.text('query')),
    token: 'sample-answer',
  }),
  'GET /zul-wh/clientAISearch/index.html': open(() => page('AI 搜问', answerPage)),
})
