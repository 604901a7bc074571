/*
 * Finds the network address of the receiver that shows a code. It asks the company's support
 * service where its receiver list is, looks the code up there, and turns to the shared service if
 * that gives no address. Failures come back as a warning text for the caller to show.
 */
import { appConfig } from '#common/appConfig'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import type { CastRequest } from '#constant/meetings'
import { http, isError } from '#http'
import { loadingControl } from '#web/base'

type User = NonNullable<CastRequest['userInfo']>

const noNetwork = '网络错误,请检查网络设置'
const noReceiver = '未找到匹配设备，请确认投屏码、Wi-Fi 及登录企业是否正确'

/** The receiver's addresses are named with commas; the first one counts. */
function addressIn(answer: unknown): string | undefined {
  const [ip] = textOf(fieldsOf(fieldsOf(answer).deviceinfo).ips).split(',')
  return ip?.trim() || undefined
}

/**
 * A failed request resolves with its error instead of throwing, so callers have to examine the
 * result.
 */
const ask = (address: string, settings?: Parameters<typeof http.get>[1]) =>
  http.get(address, settings).catch((error: unknown) => error)

/** Where the company keeps the list of its receivers. */
async function askForList({ qz_id = '', token = '' }: User): Promise<{ list: string } | { warning: string }> {
  const answer = fieldsOf(
    await ask(
      `${appConfig.dovHost}/sorrel-ec-support/rest/v1/miracast/address/${encodeURIComponent(qz_id)}`,
      { params: { access_token: token }, option: { fullData: true } },
    ),
  )
  if (answer.status !== 200) return { warning: noNetwork }
  const { hostName, port, suggestRoute, suggestParam } = fieldsOf(fieldsOf(answer.data).data)
  if (!hostName) return { warning: noReceiver }
  const host = textOf(hostName) + (port ? `:${textOf(port)}` : '')
  // Ends in `=` so that the code can be appended: host `h`, port 80, route `/r` and parameter `c`
  // give `h:80/r?c=`.
  return { list: `${host}${textOf(suggestRoute)}?${textOf(suggestParam)}=` }
}

/** The address of the receiver that shows this code, or why there is none: first the company's, then any. */
export async function findReceiver(code: string, user: User): Promise<{ ip: string } | { warning: string }> {
  const found = await askForList(user)
  if ('warning' in found) return found

  loadingControl.show()
  const own = await ask(found.list + code).finally(() => loadingControl.close())
  // An error here is no reason to give up: like an answer without an address, it leads on to the
  // shared service.
  const ownIp = isError(own) ? undefined : addressIn(own)
  if (ownIp) {
    logger.info({ message: '发起私有化设备投屏' })
    return { ip: ownIp }
  }

  const shared = await ask(`${appConfig.openApiHost}/touping/bjcast/v1/receiver?devicecode=${code}`)
  // This was the last place to ask, so an error now means a network warning, and an empty answer
  // an unknown device.
  if (isError(shared)) return { warning: noNetwork }
  const ip = addressIn(shared)
  if (ip) logger.info({ message: '发起公有云设备投屏' })
  return ip ? { ip } : { warning: noReceiver }
}
