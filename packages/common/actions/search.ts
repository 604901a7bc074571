import { action } from './action'

export const searchActions = {
  /** Whether and how the search box finds issues of the tracker. */
  fetchJiraSearchRules: action(),
  /** The user's token at the issue tracker. */
  getJiraAccessToken: action<void, string>(),
  messagesToJiraTask: action<{ messages: readonly object[]; message: object }>(),
}
