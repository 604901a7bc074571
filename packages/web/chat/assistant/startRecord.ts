import { appConfig, envFlags } from '#common/appConfig'
import type { AssistantSettings, StartRecord } from '#common/assistantPage'
import { deploymentSettings } from '#common/deployment'
import { pageEnvironment } from '#common/environment'
import { askShell, runCommand } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { pageHosts } from '#http/domains'

/** The assistant's own pages. The runtime shows them under this name, and nothing else. */
export const isAssistantsPage = (address: string): boolean =>
  URL.canParse(address) && new URL(address).host === 'assistant.localhost:9'

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : address)

/** Wherever it comes from: the tenant's settings or its style sheet. */
const tenantColor = () =>
  document.body.getAttribute('theme-type') === 'dts'
    ? getComputedStyle(document.documentElement).getPropertyValue('--plet-color-primary').trim()
    : undefined

const settings = (): AssistantSettings => ({
  userId: vuexBridge.getLogonUser()?.member_id,
  tenantId: vuexBridge.getTenantId(),
  serviceHosts: pageHosts(),
  // the client's panes are light in each of its themes
  theme: 'light',
  primaryColor: tenantColor(),
  resourceAccessToken: deploymentSettings.resourceAccessToken,
  speechAppId: deploymentSettings.speechAppId,
  speechHosts: {
    iat: hostOf(deploymentSettings.speechRecognitionHost),
    tts: hostOf(deploymentSettings.speechSynthesisHost || deploymentSettings.speechRecognitionHost),
  },
})

/** What a page of the assistant starts with. It signs on with the token. */
export const startRecord = (cache: string, more: Partial<StartRecord>): StartRecord => ({
  host: appConfig.dovHost,
  vltAccessToken: vuexBridge.getLogonUser()?.vlt_access_token,
  cache,
  language: vuexBridge.getLanguage().alias,
  settings: settings(),
  useLocalServer: pageEnvironment().KORVANE_LOCAL_SERVER,
  ...more,
})

/** A page beside a chat or a list, which has a folder of its own for what it downloads. */
export const sceneEntry = () => (envFlags.privateStage ? '/vpa/index.html' : '/vpa/launcher.html')
export async function sceneRecord(more: Partial<StartRecord>): Promise<StartRecord> {
  const userData = await askShell('app-getPath', { name: 'userData' })
  const cache = runCommand('path-join', { paths: [userData, 'vpa'] }).result ?? ''
  return startRecord(cache, more)
}

/** As JSON, whatever a value holds. */
export const startScript = (record: object): string =>
  `document.dispatchEvent(new CustomEvent('apiready', { detail: ${JSON.stringify(record)} }))`
