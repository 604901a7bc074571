import { appConfig } from '#common/appConfig'
import { vuexBridge } from '#common/vuexBridge'

/** The assistant's own pages. The runtime shows them under this name, and nothing else. */
export const isAssistantsPage = (address: string): boolean =>
  URL.canParse(address) && new URL(address).host === 'assistant.localhost:9'

/** What a page of the assistant starts with. It signs on with the token. */
export const startRecord = (cache: string, more: object) => ({
  host: appConfig.dovHost,
  vltAccessToken: vuexBridge.getLogonUser()?.vlt_access_token,
  cache,
  language: vuexBridge.getLanguage().alias,
  ...more,
})

/** As JSON, whatever a value holds. */
export const startScript = (record: object): string =>
  `document.dispatchEvent(new CustomEvent('apiready', { detail: ${JSON.stringify(record)} }))`
