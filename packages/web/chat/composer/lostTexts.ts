import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { Toast, confirm } from '#web/base'
import { copyWhole } from '#web/message/writing/clipboard'
import { imagesOf, isEmpty, putBefore, textIn } from '#web/message/writing/content'
import { imageMap } from '#web/message/writing/imageMap'
import type { EditorOperation } from '#web/message/writing/records'
import { draftOf, keepDraft } from '../panels/announcements/drafts'
import { readKeptDrafts } from './keptDrafts'

type Content = readonly EditorOperation[]

/** They are closing for good while the user has them open. */
const closing = new Set<string>()

/** Nobody gets back to what was being written there: once it leaves the editor, the user can take it along. */
export const expectLostText = (id: string): void => void closing.add(id)

async function copy(content: Content) {
  try {
    if (imagesOf(content).length) copyWhole(content)
    else await askShell('clipboard-writeText', { text: textIn(content).trim() })
    Toast(lang('已复制到粘贴板'))
  } catch {
    Toast(lang('复制失败'))
  }
}

let questions = 0
/** Copied since the first of several questions came: nobody can paste in between. */
let taken: Content = []

function offer(content: Content, farewell = '') {
  if (isEmpty(content)) return
  questions++
  confirm({
    message: `${farewell}\n${lang('您写的内容尚未发送，是否复制？')}`.trim(),
    btnOkText: lang('复制'),
    letsWrite: true,
    success: () => void copy((taken = putBefore(taken, content))),
    closed: () => void (--questions || (taken = [])),
  })
}

export function offerLostText(id: string, content: Content): void {
  if (closing.delete(id)) offer(content)
}

/** The same while the user is elsewhere, or was away: he has to be told which group it was. */
export async function offerKeptText(id: string, farewell: string): Promise<void> {
  const kept = (await readKeptDrafts()).find(draft => draft.id === id)
  if (!kept?.draft.editorDelta) return
  imageMap.restore(kept.draft.imageMap)
  offer(kept.draft.editorDelta, farewell)
}

/** The announcement that the user was writing for a group. */
export function offerLostNotice(id: string, farewell: string): void {
  const { text = '' } = draftOf(id) ?? {}
  keepDraft(id)
  if (text) offer([{ insert: text }], farewell)
}
