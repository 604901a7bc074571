import { fieldsOf, fromJson, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { isWebAddress } from '#http/address'
import { rqLoginInfo } from '#http/callbacks/applications'

/** The ERP server is no part of the service: it hears neither the client's headers nor its tokens. */
async function ask(url: string) {
  const request = { method: 'GET', url, headers: {}, body: '', timeout: 30_000 }
  const answer = await bridge()?.sendLarge(request)
  if (!answer || answer.status >= 400) throw new Error(`the ERP server answers ${answer?.status}`)
  const text = String(answer.body).trim()
  return fromJson(text) ?? text
}

/** Where the tenant's ERP server is, and a key that signs the user in there once. Nothing when either cannot be had. */
export async function signInToErp(keyPath: string) {
  const user = vuexBridge.getLogonUser()
  const info = await rqLoginInfo({ qzId: user?.qz_id, memberId: user?.member_id })
  if (isError(info) || !info?.rqUrl || !isWebAddress(info.rqUrl)) return undefined
  try {
    const reply = await ask(`${info.rqUrl}${keyPath}${info.account ?? ''}`)
    const isBare = !isRecord(reply) && !textOf(reply).startsWith('<')
    return {
      rqUrl: info.rqUrl,
      ssoKey: textOf(fieldsOf(reply).ssokey),
      /** Some servers answer with nothing but the key. */
      bareKey: isBare ? textOf(reply) : '',
    }
  } catch (error) {
    logger.warn({ message: 'ERP 登录失败', extra: { error } })
    return undefined
  }
}
