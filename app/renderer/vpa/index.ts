import type { StartRecord } from '#common/assistantPage'

/**
 * A panel hands its record over as soon as the document stands, so somebody must listen by then. The mobile client only
 * says that it is ready, and answers questions.
 */
const record = new Promise<StartRecord | null>(resolve =>
  document.addEventListener('apiready', event => resolve((event as CustomEvent<StartRecord | null>).detail), {
    once: true,
  }),
)

async function enter() {
  const [{ start }, given] = await Promise.all([import('./start'), record])
  if (given) return start(given)
  const { startInMobileClient } = await import('./mobile/start')
  await startInMobileClient()
}

/** Without its code or its record there is no page: say so, and let the user try again. */
async function fail(reason: unknown) {
  const { language = '' } = (await Promise.race([record, undefined])) ?? {}
  const again = document.createElement('button')
  again.textContent = /en/i.test(language)
    ? 'The page could not be loaded. Click to try again'
    : '页面加载失败，点击重试'
  again.title = String(reason)
  again.addEventListener('click', () => location.reload())
  document.getElementById('__vpa-root')?.replaceChildren(again)
}

enter().catch(fail)
