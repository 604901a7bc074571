import { work } from './action'

export const searchActions = {
  /** Whether and how the search box finds issues of the tracker. */
  fetchJiraSearchRules: work(),
  /** The user's token at the issue tracker. */
  getJiraAccessToken: work<void, string>(),
}
