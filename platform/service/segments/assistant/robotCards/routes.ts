/*
 * Serves the script and the stylesheet of the card library from text bundled with the service,
 * telling clients to check back before they reuse a cached copy.
 */
import { Reply } from '../../../http/reply'
import { type Routes, open } from '../../../http/routes'
import style from './library.css?raw'
import code from './library.js?raw'

const file = (type: string, content: string) =>
  open(
    () =>
      new Reply(200, content, { 'Content-Type': `text/${type}; charset=utf-8`, 'Cache-Control': 'no-cache' }),
  )

const folder = 'GET /zul-wh/websdk/static'

/** The company's library of cards for robots. */
export const robotCardRoutes: Routes = {
  [`${folder}/robotCard.umd.js`]: file('javascript', code),
  [`${folder}/robotCard.css`]: file('css', style),
}
