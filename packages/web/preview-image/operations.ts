/*
 * Names the operations on a picture with their icons, and works out which of them a given picture
 * offers.
 */
import type { IconName } from '#web/base'
import type { SetType } from './imageSet'

export const operations = {
  edit: { name: '编辑', icon: 'icon-edit' },
  collect: { name: '收藏', icon: 'icon-talk_collect_normal' },
  forward: { name: '转发', icon: 'icon-talk_forword_normal' },
  store: { name: '转存文库', icon: 'icon-nav-library' },
  copy: { name: '复制', icon: 'icon-copy_pic' },
  extract: { name: '提取文字', icon: 'icon-extract-text' },
  download: { name: '下载', icon: 'icon-transfer-download' },
  saveAs: { name: '另存为', icon: 'icon-save_as' },
} as const satisfies Record<string, { name: string; icon: IconName }>
export type Operation = keyof typeof operations

const withoutExtraction: readonly Operation[] = [
  'edit',
  'collect',
  'forward',
  'store',
  'copy',
  'download',
  'saveAs',
]
/**
 * Between copy and download in the full list. A shorter list moves it: view_edit leaves four
 * entries, so toSpliced puts extract at the end.
 */
const placeOfExtraction = 5

const excluded: Record<NonNullable<SetType>, readonly Operation[]> = {
  edit: withoutExtraction,
  view_edit: ['collect', 'forward', 'store'],
  hideCollection: ['collect'],
}

/** What can be done with a picture, in the order of the icons. */
export function operationsFor(type: SetType, isGif: boolean, canExtract: boolean): Operation[] {
  // Needed although the table excludes everything for edit: extract is added after the filter and
  // would otherwise still be offered.
  if (type === 'edit') return []
  const left = withoutExtraction.filter(
    name => !(type && excluded[type].includes(name)) && !(isGif && name === 'edit'),
  )
  return canExtract ? left.toSpliced(placeOfExtraction, 0, 'extract') : left
}
