import { getJiraDomain } from '#common/appConfig'
import { systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { askShell } from '#common/shell'
import { storage, storageKeyStarts } from '#common/storage'
import { http, isError } from '#http'
import { settle } from '#http/call'
import { rsaEncrypt } from '#http/rsa'
import { jiraLog } from './rules'

const clientId = 'KORVANE'
const keys = {
  token: `${storageKeyStarts.trackerToken}accessToken`,
  expiry: `${storageKeyStarts.trackerToken}expireAt`,
}
/** Two hours, less what a request may take. */
const lifetime = 7_200_000 - 10_000

async function storedToken(now: number) {
  const left = Number(storage.get(keys.expiry, 0)) - now
  // more than there ever was: the clock was set back, and nobody knows how old the token is
  const sealed = left > 0 && left <= lifetime && storage.get<string>(keys.token)
  const token = sealed && (await askShell('unseal-text', { text: sealed }))
  if (token) jiraLog('getAccessToken from storage 💾', left / 1000)
  return token
}

/** A refusal becomes an error that says at which step. */
async function ask(path: string, body: object, failure: string) {
  const url = `${getJiraDomain()?.host}${path}`
  const reply = await settle(() => http.post<string>(url, body, { option: { notMultiple: true } }))
  if (isError(reply)) throw new Error(failure)
  return reply
}

/** The client's token at the issue tracker. On the disk it lies sealed. */
export async function getJiraAccessToken(): Promise<string> {
  const now = systemClock.now()
  const stored = await storedToken(now)
  if (stored) return stored

  const { jiraClientSecret, jiraPublicKey } = deploymentSettings
  const clientSecret = rsaEncrypt(`${jiraClientSecret}:${now}`, jiraPublicKey)
  const code = await ask('/rest/api/auth/code', { clientId, clientSecret }, '获取授权码 code 失败')
  const grant = {
    clientId,
    clientSecret,
    authorizationCode: code,
    scopes: [''],
    grantType: '',
    requestParameters: { userName: 'XXX' },
  }
  const token = await ask('/rest/api/auth/accessToken', grant, '获取AccessToken失败')
  const expireAt = systemClock.now() + lifetime
  storage.set(keys.token, token && (await askShell('seal-text', { text: token })))
  storage.set(keys.expiry, expireAt)
  jiraLog('getAccessToken from server 🌏', new Date(expireAt).toLocaleString())
  return token
}
