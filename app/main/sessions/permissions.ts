import { isOwnPage, webOrigin } from '#constant/serviceOrigins'
import { servicePlaces } from '#main/settings/servicePlaces'
import type { Shell } from '#main/types'
import type { Page, PermissionRequest } from '#runtime/types'

/** Meetings and videos work, the clipboard takes what pages write and is never read. */
const isGranted = ({ permission, name }: PermissionRequest) =>
  ['fullscreen', 'notifications', 'download'].includes(permission) ||
  (permission === 'clipboard' && !/read/i.test(name))

const key = 'recording-origins'

/** What web pages may do. Those that are not the service's film and hear the user only when he lets them. */
export function createPermissions(
  shell: Pick<Shell, 'runtime' | 'ctx' | 'deployment' | 'configuration' | 'getLang' | 'windowManager'>,
) {
  /** Of this run, with the questions that are still open. A refusal is forgotten with it, since nothing else takes it back. */
  const answers = new Map<string, Promise<boolean>>()
  /** The frames of a page could ask without end. */
  const asking = new Set<Page>()

  /** What he has allowed before, for each member who signs in here. */
  function allowed(): string[] {
    const stored = shell.configuration().get(key)
    return Array.isArray(stored) ? stored.map(String) : []
  }

  async function ask({ page }: PermissionRequest, origin: string, entry: string) {
    const { runtime, getLang, windowManager, configuration } = shell
    const pressed = await runtime.desktop.dialogs.ask({
      type: 'question',
      message: `${new URL(origin).host} ${getLang('想使用您的摄像头和麦克风')}`,
      buttons: [getLang('允许'), getLang('拒绝')],
      default: 1,
      cancelled: 1,
      parent: windowManager.fromWebContentsId(page.id)?.nativeWindow,
    })
    if (pressed !== 0) return false
    await configuration().set(key, [...allowed(), entry])
    return true
  }

  function mayRecord(request: PermissionRequest): boolean | Promise<boolean> {
    if (isOwnPage(servicePlaces(shell), request.url)) return true
    const origin = webOrigin(request.url)
    if (!origin) return false
    const entry = `${shell.ctx.userInfo?.member_id ?? ''} ${origin}`
    if (allowed().includes(entry)) return true
    const known = answers.get(entry)
    if (known || asking.has(request.page)) return known ?? false
    asking.add(request.page)
    const answer = ask(request, origin, entry).finally(() => asking.delete(request.page))
    answers.set(entry, answer)
    // nobody has seen the question
    answer.catch(() => answers.delete(entry))
    return answer
  }

  return (request: PermissionRequest): boolean | Promise<boolean> =>
    request.permission === 'media' ? mayRecord(request) : isGranted(request)
}
