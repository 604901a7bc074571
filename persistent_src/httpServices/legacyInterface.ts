import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { vuexBridge } from '#common/vuexBridge'
import { textDigest } from './signing'

type Fields = Record<string, unknown>

/** What signs a request and is no part of its body. */
const signing = ['timestamp', 'language', 'token', 'sign', 'v']

/** This interface takes its values as they are. */
const pairs = (fields: [string, unknown][]) => fields.map(([name, value]) => `${name}=${String(value)}`)

/** A signed address of the older service interface, and what is left for the body. */
export function signLegacyApiUrl(path: string, parameters: Fields, now = Date.now) {
  const language = vuexBridge.getLanguage().id
  const fields: Fields = { ...parameters, timestamp: now(), v: parameters.v ?? appConfig.version, language }
  const { sign = '', ...signed } = fields
  const inOrder = Object.entries(signed).sort(([one], [other]) => (one < other ? -1 : 1))
  const text = pairs(inOrder).join('&')
  const digest = textDigest(`${String(sign)}${path}${text}${deploymentSettings.legacySignSalt}`)
  const given = ['rcode', 'token', 'currentHost'].filter(name => fields[name])
  const query = pairs([...given, 'timestamp', 'v', 'language'].map(name => [name, fields[name]])).join('&')
  return {
    address: `/sorrel-ec-php-api-rest/pc-api${path}${path.includes('?') ? '&' : '?'}${query}&sign=${digest}`,
    body: Object.fromEntries(Object.entries(fields).filter(([name]) => !signing.includes(name))),
  }
}
