export { getJiraAccessToken } from './tracker/accessToken'
export { messagesToJiraTask } from './tracker/jiraTask'
export { fetchJiraSearchRules } from './tracker/rules'
