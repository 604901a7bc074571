import { deploymentSettings } from '#common/deployment'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'
import { getClientInfo } from './clientInfo'
import { settingsFailure } from './lateSettings'
import type { LoginReply } from './loginRecords'
import { rsaEncrypt } from './rsa'
import { ServiceError, isError } from './serviceError'
import { signServiceUrl } from './signing'

const notSealed = (message: string, reason = '') =>
  new ServiceError({ code: 'NOT_SEALED', message: lang(message) + (reason && ` (${reason})`) })

/** A client that never reached its service has no keys yet; nothing leaves it unsealed. */
function keyOf(name: 'identityPublicKey' | 'devicePublicKey') {
  const key = deploymentSettings[name]
  if (!key) throw notSealed('网络异常，请检查网络', settingsFailure())
  return key
}

/** Seals a password or a device id. The key is short, and so is what it can take. */
export function sealShort(text: string) {
  const key = keyOf('devicePublicKey')
  if (new TextEncoder().encode(text).length > 53) throw notSealed('密码过长，请检查后重新输入')
  return rsaEncrypt(text, key)
}

/** Seals an account name; the service seals the mobile number of its answer with the same key. */
export async function sealName(name = '') {
  const { hybridEncrypt } = await import('./hybridEncrypt')
  const { data, encryptedKey, decrypt } = hybridEncrypt(name, keyOf('identityPublicKey'))

  function openMobile(reply: LoginReply | ServiceError) {
    const user = isError(reply) ? undefined : reply?.baseUserInfo
    if (!user?.userMobile) return reply
    try {
      user.userMobile = decrypt(user.userMobile)
    } catch (error) {
      // the user is signed in all the same
      user.userMobile = ''
      logger.error({ message: '手机号解密失败', extra: { error } })
    }
    return reply
  }

  return { name: data, key: encryptedKey, openMobile }
}

/** The computer, as requests of signing in and out name it. */
export async function deviceFields() {
  const { mac, hostname, osversion, osname } = await getClientInfo()
  return {
    encryptDeviceId: sealShort(mac),
    systemModel: osversion,
    deviceModel: '',
    deviceName: hostname,
    env: '',
    phoneName: osname,
  }
}

export const pageLanguage = () => vuexBridge.getLanguage().alias || 'zh_CN'

/** For requests that name their session in the address and sign it with the body. */
export const postWithToken = (path: string, accessToken: string | undefined, body: object = {}) =>
  call.post(signServiceUrl(path, { ...body, accessToken }, { accessToken }), body)

/** An accepted sign-in always says who signed in; what answers without a record is no such service. */
export function checked<Reply>(reply: Reply | ServiceError) {
  if (isError(reply) || (typeof reply === 'object' && reply !== null)) return reply
  return new ServiceError({ code: 'NO_DATA', message: lang('服务返回的数据不完整') })
}
