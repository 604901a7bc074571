import type { AppDomains } from '#constant/records'
import { type DeploymentSettings, type StageName, stageNames } from '#constant/deploymentSettings'
import { deploymentSettings } from './deployment'
import { type Environment, moveServer, pageEnvironment, pagePlatform } from './environment'
import { productConstants, versionRecord } from './product'

const withoutSlash = (address: string) => address.replace(/\/+$/, '')
const withoutScheme = (address: string) => address.replace(/^\w+:\/\//, '')
/** The portal may lie below a path. */
const hostOf = (address: string) => withoutScheme(address).replace(/\/.*/, '')

/** The stage's own name; absent and unknown stages count as production. */
function stageOf(environment: Environment): Exclude<StageName, 'global'> {
  const stage = stageNames.find(name => name === environment.KORVANE_STAGE)
  return stage && stage !== 'global' ? stage : 'production'
}

export function readEnvFlags(environment: Environment, platform: string, settings: DeploymentSettings) {
  const stage = stageOf(environment)
  const domain = withoutSlash(environment.KORVANE_DOMAIN ?? '')
  return {
    dailyStage: stage === 'daily',
    testStage: stage === 'test',
    preStage: stage === 'pre',
    prodStage: stage === 'production',
    privateStage: stage === 'private',
    alpha: stage === 'daily' || stage === 'test' || stage === 'pre',
    global: domain !== '' && domain === withoutSlash(settings.overseasDomain),
    macos: platform === 'darwin' || platform === 'mas',
    windows: platform === 'win32',
    linux: platform === 'linux',
    ohos: platform === 'ohos' || platform === 'openharmony',
    development: Boolean((import.meta as { env?: { DEV?: boolean } }).env?.DEV),
  }
}

/** What the service's files call a stage. */
export const getStageName = ({ testStage, dailyStage, preStage } = envFlags) =>
  testStage ? 'snapshot' : dailyStage ? 'alpha' : preStage ? 'beta' : 'release'

/** All addresses and keys that the pages read, for one stage. */
export function createAppConfig(environment: Environment, settings: DeploymentSettings) {
  const stage = stageOf(environment)
  const domain = withoutSlash(environment.KORVANE_DOMAIN ?? '')
  const overseas = domain !== '' && domain === withoutSlash(settings.overseasDomain)
  const hosts = settings.stages[overseas && stage === 'production' ? 'global' : stage]
  const isAlpha = stage !== 'production' && stage !== 'private'
  const dovHost =
    stage === 'private' ? domain : (stage === 'production' && domain) || withoutSlash(hosts.dovHost)
  return {
    version: versionRecord.version,
    build: versionRecord.buildVersion,
    dovHost,
    pc_sorrel_domain: dovHost,
    vltSsoHost: hosts.vltSsoHost,
    kelpaHost: `${dovHost}/sorrel-ec-resource`,
    updateBaseUrl: `${withoutSlash(hosts.storageHost)}/fe/${isAlpha ? 'pc-resource-alpha' : 'pc-resource'}`,
    hotFixCategory: 'pc_hotfix',
    openApiHost: hosts.openApiHost,
    emoticonImg: `${withoutSlash(hosts.resourceCdn)}/static/zul/sorrel-ec-static-fe`,
    agreementClause: {
      registrationTermsUrl: `${withoutSlash(hosts.objectStorageHost)}/agreement/register.html`,
      privacyPolicyUrl: `${withoutSlash(hosts.objectStorageHost)}/agreement/quendalPrivacy.html`,
    },
    vexlo: settings.vexlo,
    versionCategory: productConstants.versionCategory,
    appName: productConstants.appName,
    initSDK: {
      app: hosts.imAppKey,
      etp: settings.imEtpKey,
      wsport: settings.wsport,
      hbport: settings.hbport,
      logEnable: stage === 'production',
      forceWss: settings.forceWss,
      clientMark: 'pc',
      apiKey: stage === 'pre' ? hosts.imApiKey : '',
      wsurl: stage === 'private' ? hostOf(domain) : withoutScheme(withoutSlash(hosts.wsHost)),
      hburl: hosts.hbHost,
      origin: {
        im: stage === 'private' ? `${dovHost}/ombra-im-core/` : `${withoutSlash(hosts.imHost)}/`,
        dovHost,
      },
    },
  }
}

export type AppConfig = ReturnType<typeof createAppConfig>

export const envFlags = readEnvFlags(pageEnvironment(), pagePlatform(), deploymentSettings)
export { envFlags as stageFlags }

/** One live record: a change of the application's domains is written into it, so keep it and not its hosts. */
export const appConfig: AppConfig = createAppConfig(pageEnvironment(), deploymentSettings)

/** The issue tracker's addresses; nothing when no stage is set. */
export function getJiraDomain() {
  const stage = pageEnvironment().KORVANE_STAGE
  if (!stage) return undefined
  return deploymentSettings.stages[stageOf(pageEnvironment())].jira
}

/** The server that this client was started for: the user's own, or that of the deployment. */
export const configuredHost = () => createAppConfig(pageEnvironment(), deploymentSettings).dovHost

/**
 * Stands for the server that this client was started for, however its addresses have moved since. Its key tells it from
 * another one on the same computer. '' as long as nothing is known of it.
 */
export function serverMark() {
  const dovHost = configuredHost()
  const { identityPublicKey } = deploymentSettings
  return identityPublicKey && URL.canParse(dovHost) ? `${new URL(dovHost).hostname} ${identityPublicKey}` : ''
}

/** Settings that came later than the page, whose records are in use already; `server` is the company's own. */
export function applyDeployment(settings: DeploymentSettings, server?: string) {
  moveServer(server)
  Object.assign(deploymentSettings, settings)
  Object.assign(envFlags, readEnvFlags(pageEnvironment(), pagePlatform(), settings))
  Object.assign(appConfig, createAppConfig(pageEnvironment(), settings))
}

const changeableHosts = ['dovHost', 'vltSsoHost', 'openApiHost', 'updateBaseUrl', 'emoticonImg'] as const

/** Where they are now. */
export const movedHosts = (config = appConfig): Partial<AppDomains> =>
  Object.fromEntries(changeableHosts.map(name => [name, config[name]]))

/** Writes hosts that the service moved into the live configuration, with what is built on them. */
export function applyAppDomains(domains: Partial<AppDomains> = {}, config = appConfig) {
  for (const name of changeableHosts) {
    const host = domains[name]
    if (typeof host === 'string' && /^https?:\/\//i.test(host)) config[name] = withoutSlash(host)
  }
  config.pc_sorrel_domain = config.dovHost
  config.initSDK.origin.dovHost = config.dovHost
  config.kelpaHost = `${config.dovHost}/sorrel-ec-resource`
}
