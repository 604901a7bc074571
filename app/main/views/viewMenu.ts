/*
 * Builds the context menu of a view from what lies under the pointer, shows it in the window that
 * owns the view and runs the chosen entry. Opening or saving a link is only asked of that window's
 * page by message; the other entries act on the view's page or the clipboard.
 */
import type { BrelView, Shell } from '#main/types'
import type { ContextMenu, MenuItem } from '#runtime/types'

interface Entry {
  label: string
  run(): unknown
}

/** The menu of a web page, drawn by the window around it. */
export function openViewMenu(view: BrelView, place: ContextMenu, shell: Pick<Shell, 'runtime' | 'getLang'>) {
  const { webContents: page, owner, nativeView } = view
  if (!owner) return
  const open = (disposition: string) =>
    owner.webContents.send('browser.openWindow', {
      url: place.linkUrl,
      disposition,
      sourceWebContentsId: page.id,
    })
  const copy = (text: string) => shell.runtime.desktop.clipboard.write({ text })

  const onLink: Entry[] = [
    { label: '在新标签页中打开页面', run: () => open('foreground-tab') },
    { label: '链接存储为', run: () => open('save-to-disk') },
    { label: '复制链接地址', run: () => copy(place.linkUrl) },
  ]
  const elsewhere: Entry[] = [
    { label: '返回', run: () => page.back() },
    { label: '前进', run: () => page.forward() },
    { label: '重新加载', run: () => page.reload() },
    { label: '打印', run: () => page.print() },
  ]
  const entries = [
    ...(place.linkUrl ? onLink : []),
    ...(place.selection ? [{ label: '复制', run: () => page.edit('copy') }] : []),
    ...(place.editable ? [{ label: '粘贴', run: () => page.edit('paste') }] : []),
  ]
  if (!entries.length) entries.push(...elsewhere)
  entries.push({ label: '检查', run: () => page.openDevTools() })

  // The id is the index in entries; no choice becomes -1, where there is no entry to run.
  const items: MenuItem[] = entries.map(({ label }, index) => ({
    id: String(index),
    label: shell.getLang(label),
  }))
  // The click counts from the view's corner, the menu from the window's: a view at 0, 40 clicked
  // at 10, 5 opens it at 10, 45.
  const { x, y } = nativeView.bounds
  return owner.nativeWindow
    .popUpMenu(items, { x: x + place.x, y: y + place.y })
    .then(chosen => entries[Number(chosen ?? -1)]?.run())
}
