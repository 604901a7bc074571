/*
 * Builds the settings that clients and this run of the service share. The defaults are first
 * filled stage by stage with the run's address, and then overlaid with values that hold for the
 * run as a whole, such as speech accounts, paths and public keys. Addresses follow from the url at
 * each start, while the signature suffix is read from the database and so outlives a restart.
 */
import { randomBytes } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import { type DeploymentSettings, defaultSettings, stageNames } from '#constant/deploymentSettings'
import { speechPath } from './speech/speech'
import { recognitionAccount } from './speech/signature'
import { type Keys, publicKeyLine, publicKeyText } from './account/keys'

/** The text that signatures end with; it stays with the database, as the keys do. */
function signSuffix(database: Database): string {
  // pluck makes get return the bare value, or undefined if there is no row. On a new database 12
  // random bytes become 24 hex digits and are stored before they are returned, so later starts on
  // the same file find the same suffix and signatures still agree.
  const select = database.prepare<[], string>(`SELECT value FROM setting WHERE name = 'signSuffix'`).pluck()
  const stored = select.get()
  if (stored) return stored
  const suffix = randomBytes(12).toString('hex')
  database.prepare(`INSERT INTO setting (name, value) VALUES ('signSuffix', ?)`).run(suffix)
  return suffix
}

/** What clients and service agree on, filled for this run. */
export function deploymentSettings(database: Database, keys: Keys, url: string): DeploymentSettings {
  const settings = defaultSettings()
  const { hostname, port } = new URL(url)
  // Each stage gets the same addresses, so a client reaches this service whichever stage it picks.
  // Fields not named here keep their defaults, but jira is replaced as a whole.
  for (const stage of stageNames) {
    Object.assign(settings.stages[stage], {
      dovHost: url,
      vltSsoHost: url,
      imHost: url,
      wsHost: `ws://${hostname}`,
      hbHost: hostname,
      objectStorageHost: url,
      storageHost: url,
      resourceCdn: url,
      openApiHost: url,
      logUploadUrl: `${url}/sorrel-ec-logger/log/upload`,
      jira: { host: url, webHost: url },
    })
  }
  // Entries after the spread win over defaults of the same name, so the spread must stay first.
  // recognitionAccount is spread in rather than written out, which keeps the clients' keys equal
  // to those that speech/signature.ts checks. In staticMap only the url is filled here; the
  // escaped placeholders are left for the client.
  return {
    ...settings,
    imDomain: 'im.xinghe.example',
    wsport: Number(port),
    forceWss: false,
    signDigest: 'sha256',
    vexlo: { macUrl: `${url}/static/programs/Vexlo.dmg`, winUrl: `${url}/static/programs/Vexlo.exe` },
    ssoDomains: [new URL(url).host],
    applicationPaths: [
      '/static/apps/',
      '/sorrel-ec-iform/sso/caslogin/',
      '/sorrel-ec-logger/oa-meeting/thirdPart/',
      '/sorrel-ec-logger/oa-audio/index/',
      '/sorrel-ec-link/groupCard/content/',
    ],
    resourceAccessToken: '5f0c1e7a9b3d4826a1c47be2d09f6358',
    signSuffix: signSuffix(database),
    speech: {
      url: `ws://${new URL(url).host}${speechPath}`,
      appId: '3b7e09d1',
      apiKey: '9d2f6c04b8e1475aa3c05e7f1d86b294',
      apiSecret: 'e70b5a19c3d84f268b9ef1064d7a2c53',
    },
    standIns: `${url}/meeting-sdk`,
    meetingSite: `${url}/meeting-site`,
    staticMapKey: '0b6f3c1d9e2a4857b3d06c7f1a8e5294',
    speechRecognitionHost: `ws://${hostname}:${port}`,
    speechSynthesisHost: `ws://${hostname}:${port}`,
    ...recognitionAccount,
    servicePaths: {
      staticMap: `${url}/static/map?location=\${longitude},\${latitude}&zoom=\${zoom}&size=\${size}&markers=mid,,\${marker}:\${longitude},\${latitude}&key=\${key}`,
      spaceInfo: '/sorrel-ec-base/tenant/pc/qz/info',
      watermarkConfig: '/sorrel-ec-base/config/pc/watermark',
      switchLanguage: '/sorrel-ec-base/user/pc/language',
      groupInfoList: '/sorrel-ec-link/group/pc/getInfoList',
      groupLabels: '/sorrel-ec-link/group/pc/getLabels',
      copilotSetting: '/ombra-craftel-mobile/rest/v1/copilot/setting',
      widgetTemplates: '/sorrel-ec-base/config/pc/widgetTemplates',
      fileSizeLimit: '/ombra-apcom-file/rest/pc/file/sizeLimit',
    },
    identityPublicKey: publicKeyText(keys.identity),
    devicePublicKey: publicKeyText(keys.device),
    contactsPublicKey: publicKeyLine(keys.contacts),
    jiraClientSecret: '7c1f5a9e03b84d26a5e8c0f7914b3d62',
    jiraPublicKey: publicKeyText(keys.identity),
  }
}
