import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { Toast, confirm } from '#web/base'
import { textIn } from '#web/message/writing/content'
import type { EditorOperation } from '#web/message/writing/records'

/** They are closing for good while the user has them open. */
const closing = new Set<string>()

/** Nobody gets back to what was being written there: once it leaves the editor, the user can take it along. */
export const expectLostText = (id: string): void => void closing.add(id)

async function copy(text: string) {
  try {
    await askShell('clipboard-writeText', { text })
    Toast(lang('已复制到粘贴板'))
  } catch {
    Toast(lang('复制失败'))
  }
}

export function offerLostText(id: string, content: readonly EditorOperation[]): void {
  const text = textIn(content).trim()
  if (!closing.delete(id) || !text) return
  confirm({
    message: lang('您写的内容尚未发送，是否复制？'),
    btnOkText: lang('复制'),
    success: () => void copy(text),
  })
}
