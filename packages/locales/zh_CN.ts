import { type LanguageTable } from '#constant/records'
import langResourceUidMap from './langResourceUidMap'

/** The code writes its texts in this language, so all but one show as they are. */
const table: LanguageTable = {
  id: 'zhs',
  alias: 'zh_CN',
  ...Object.fromEntries(Object.keys(langResourceUidMap).map(text => [text, text])),
  使用默认浏览器打开: '使用系统浏览器打开',
}

export default table
