/*
 * Lets the client ask, while somebody searches, whether the text can be answered at once, and then
 * gives the page that answer. Both routes use the same lookup, so they agree on which texts have
 * one.
 */
import { knownAnswer } from '../../answers/assistants'
import { questionOf } from '../../answers/questionOf'
import { assistantId } from '../../company/conversations'
import type { Call } from '../../http/call'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import code from './page.js?raw'

/**
 * A text must end in ? or ？ to be looked up; without it locate says false and the answer route
 * returns an empty text.
 */
const answerTo = (call: Call, text: string) =>
  /[?？]$/.test(text) ? knownAnswer(questionOf(call, text)) : undefined

/** The tenant's search agent, and the questions that it answers at once, on a page under the search box. */
export const aiSearch = portal('/ombra-apcom-search', {
  'GET /search/unified/api/getStaffId': ({ backend }) => ({
    staffId: assistantId.replace('ipa_', ''),
    figureUrl: `${backend.url}/static/icons/sparkles.svg`,
  }),
  'POST /search/unified/api/locate': call => ({
    queryAISearch: answerTo(call, call.text('query')) !== undefined,
    token: 'sample-answer',
  }),
  'GET /zul-wh/clientAISearch/answer': call => answerTo(call, call.text('question')) ?? '',
  'GET /zul-wh/clientAISearch/index.html': companyPage('AI 搜问', code),
})
