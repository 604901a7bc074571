/*
 * Turns mouse events in the editor into choosing, previewing and menu commands. One chosen picture
 * is shared by both handlers: a click or a right click sets it, and a further click on the same
 * element opens the preview. The editor is asked for through a function at each use, so it need
 * not exist when the handlers are made.
 */
import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { type MenuItem, showContextMenu } from '#web/base'
import type { ComposerEditor } from './composerEditor'
import { previewImages } from './previewImages'

const imageIn = ({ target }: Event) =>
  target instanceof HTMLImageElement && target.classList.contains('composer-image') ? target : undefined

/** What clicks do in the editor: the first one chooses a picture, the second shows it; the right button has a menu. */
export function useEditorMenu(editor: () => ComposerEditor, copyImage: (url: string) => unknown) {
  let chosen: HTMLImageElement | undefined

  // Called without a picture, it only clears the choice, so a click on text makes the next click
  // on that picture a first one again.
  function choose(image?: HTMLImageElement) {
    chosen?.classList.remove('selected')
    chosen = image
    if (!image) return
    image.classList.add('selected')
    editor().selectImage(image)
  }

  const preview = ({ src }: HTMLImageElement, isEdit?: boolean) =>
    void previewImages(editor().content(), src, isEdit)

  /** The page's own commands lead to what the composer does with its clipboard. */
  const command = (name: 'cut' | 'copy') => () => {
    // execCommand works on what has the focus, which the menu may have taken.
    editor().focus()
    document.execCommand(name)
  }
  function paste() {
    editor().focus()
    void askShell('win-paste')
  }

  const imageItems = (image: HTMLImageElement): MenuItem[] => [
    { label: lang('查看原图'), icon: 'icon-open-file', click: () => preview(image) },
    { label: lang('复制'), icon: 'icon-copy_pic', click: () => void copyImage(image.src) },
    { label: lang('编辑'), icon: 'icon-on_line_editing1', click: () => preview(image, true) },
  ]
  const textItems = (): MenuItem[] => [
    { label: lang('全选'), click: () => editor().selectAll() },
    { label: lang('剪切'), click: command('cut') },
    { label: lang('复制'), click: command('copy') },
    { label: lang('粘贴'), click: paste },
    { label: lang('删除'), click: () => editor().deleteSelected() },
  ]

  return {
    onClick(event: MouseEvent) {
      const image = imageIn(event)
      // Elements are compared, not addresses: the same picture inserted twice counts as two.
      if (image && image === chosen) preview(image)
      else choose(image)
    },

    async onContextMenu(event: MouseEvent) {
      // This must come before the await, or the browser would open its own menu in the meantime.
      event.preventDefault()
      const image = imageIn(event)
      // A question that fails counts as no focus: there is then no menu, and the choice stays as
      // it was.
      if (!(await askShell('win-isFocused').catch(() => false))) return
      if (image) choose(image)
      showContextMenu(event, {
        menuTemplate: image ? imageItems(image) : textItems(),
        closeCallback: () => editor().focus(),
      })
    },
  }
}
