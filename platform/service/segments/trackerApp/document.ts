import { clientPage } from '../../http/clientPage'
import { textsFor } from '../../pages/texts/index'
import code from './page.js?raw'
import style from './page.css?raw'

const texts = Object.fromEntries(['en_US', 'zh_TW'].map(language => [language, textsFor(language).texts]))

/** The tracker's form for an issue that was begun in a chat. */
export const trackerDocument = (): string =>
  clientPage({
    title: '新建问题',
    style,
    code: `globalThis.t = text => (${JSON.stringify(texts)})[korvane.locale]?.[text] ?? text\n${code}`,
  })
