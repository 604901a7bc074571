import { rm } from 'node:fs/promises'
import type { BrelWindow, Shell } from '#main/types'
import { parked } from '#main/views/shellView'
import { otherFolders } from '#runtime/browser/storage'
import { packageOrigin } from '#runtime/requests/packages'

/** The assistant's pages stand there among those of applications. */
const assistantPartition = 'persist:webview'
const assistantPlace = `${packageOrigin('assistant')}/kept`

/**
 * All that web pages have stored, and their log-ins: the next member would be signed in to applications as the last one.
 * The assistant's pages are the client's own, and keep what each member has written there.
 */
export async function clearWebPages(
  { runtime, configuration, loggers }: Shell,
  { nativeWindow }: BrelWindow,
): Promise<void> {
  const { logger } = loggers
  const userData = runtime.desktop.application.folder('userData')
  const used = new Set(runtime.sessions().filter(({ partition }) => partition !== ''))
  if (!used.size && !otherFolders(userData, []).length) return
  const session = runtime.session(assistantPartition)
  used.add(session)
  const unused = otherFolders(
    userData,
    Array.from(used, ({ partition }) => partition),
  )
  const end = session.onRequest(assistantPlace, () => ({ status: 200, body: ' ' }))
  const view = await nativeWindow.addView({ session, bounds: parked })
  // a clearing that was interrupted left it there
  const written = configuration('Preferences_Assistant')
  try {
    await view.load(assistantPlace)
    const texts = Object.assign({}, written.get('texts'), await view.evaluate('({ ...localStorage })'))
    // a full disk may need the clearing
    await written
      .set('texts', texts)
      .catch((error: unknown) => logger.error('保存智能助理文本失败', { error }))
    await Promise.all([
      ...Array.from(used, each => each.clear()),
      ...unused.map(folder =>
        rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) =>
          logger.error('清理网页数据失败', { folder, error }),
        ),
      ),
    ])
    await view.evaluate(`void Object.assign(localStorage, ${JSON.stringify(texts)})`)
    await written.remove('texts')
  } finally {
    end()
    view.close()
  }
}
