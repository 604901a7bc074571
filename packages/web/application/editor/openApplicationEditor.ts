import type { AppEditorOptions } from '#common/actions/application'
import { launch } from '#web/base'
import ApplicationEditor from './ApplicationEditor.vue'

/** Opens the editor of a list of applications; an open one gives way. */
let closeOpen = () => {}

export function openApplicationEditor(options: AppEditorOptions) {
  closeOpen()
  const container = document.querySelector('.KW-container') ?? undefined
  const { close } = launch(ApplicationEditor, options, { container })
  closeOpen = close
}
