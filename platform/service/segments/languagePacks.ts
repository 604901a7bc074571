import langResourceUidMap from '#locales/langResourceUidMap'

/** Languages that clients do not bring along. What is missing here they show in another one. */
const packs: Record<string, Record<string, string>> = {
  ja_JP: {
    消息: 'メッセージ',
    通讯录: '連絡先',
    日程: 'カレンダー',
    文库: 'ライブラリ',
    应用: 'アプリ',
    设置: '設定',
    语言: '言語',
    搜索: '検索',
    发送: '送信',
    取消: 'キャンセル',
  },
}

/** The script that clients download: texts by their identifiers. */
export function languagePack(file: string): string {
  const code = file.replace(/\.js$/, '')
  const texts = Object.hasOwn(packs, code) ? packs[code]! : {}
  const data = Object.fromEntries(
    Object.entries(texts).map(([source, text]) => [langResourceUidMap[source], text]),
  )
  return `langJsonpCallback(${JSON.stringify({ data })})`
}
