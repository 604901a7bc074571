import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'

interface Page {
  url: string
  width?: string
}

/** Shows a page beside the open chat; where none is on show, in the built-in browser. */
export async function openBesideChat(page: Page): Promise<void> {
  if ($eventbus.isHeard('openRightWebview')) return void $eventbus.$emit('openRightWebview', page)
  await pageActions.openLink({ url: page.url, use: 'internalBrowser', safeCheck: true })
}
