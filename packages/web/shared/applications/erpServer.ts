import { fieldsOf, fromJson, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { bridge } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { isWebAddress } from '#http/address'
import { rqLoginInfo } from '#http/callbacks/applications'
import { openInSystemBrowser } from '../browsers'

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

/** Starts the ERP's own program through the client launcher. */
export async function openErpClient() {
  const visit = await signInToErp('/service/ssoRegServlet?userCode=')
  const key = visit?.ssoKey || visit?.bareKey
  if (!visit || !key) return
  const url = `vexlo://start/${visit.rqUrl}?ssoKey=${key}&uiloader=rq.oqa.lfw.applet.PortalUILoader`
  await pageActions.openLink({ url, startsProgram: true }).catch(() => {})
}

/** Opens the ERP's portal in the user's own browser. */
export async function openErpPortal() {
  const visit = await signInToErp('/portal/registerServlet?type=2&userid=')
  if (!visit?.ssoKey) return
  await openInSystemBrowser(`${visit.rqUrl}/portal/pt/home/index?ssoKey=${visit.ssoKey}`).catch(() => {})
}
