import type { LanguageTable } from '#constant/records'
import langResourceUidMap from './langResourceUidMap'

/** The code writes its texts in this language, so nearly all show as they are. */
const table: LanguageTable = {
  id: 'zhs',
  alias: 'zh_CN',
  ...Object.fromEntries(Object.keys(langResourceUidMap).map(text => [text, text])),
  使用默认浏览器打开: '使用系统浏览器打开',
  '状态：开启': '开启',
  '状态：关闭': '关闭',
}

export default table
