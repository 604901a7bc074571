import { type AppEditorScene } from '../constants'
import { action } from './action'

export interface AppEditorOptions {
  title?: string
  /** CSS lengths. */
  width?: string
  height?: string
  /** The entries to edit. */
  commonAppArr?: { serviceCode: string; name?: string }[]
  /** The applications to choose from, by category. */
  tabsArr?: { name: string; sub?: { serviceCode: string }[] }[]
  sceneType: (typeof AppEditorScene)[keyof typeof AppEditorScene]
}

export const applicationActions = {
  openApplicationEditor: action<AppEditorOptions>(),
}
