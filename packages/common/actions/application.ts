import type { AppEditorScene } from '../constants'
import { action } from './action'

export interface EditedEntry {
  serviceCode: string
  name?: string
  icon?: string
}

export interface AppEditorOptions {
  title?: string
  /** CSS lengths. */
  width?: string
  height?: string
  /** The entries to edit, as the caller knows them. They show until the service's own have come. */
  commonAppArr?: EditedEntry[]
  /** The applications to choose from, by category. */
  tabsArr?: { name: string; sub?: { serviceCode: string }[] }[]
  sceneType: (typeof AppEditorScene)[keyof typeof AppEditorScene]
}

export const applicationActions = {
  openApplicationEditor: action<AppEditorOptions>(),
}
