import { type Component } from 'vue'
import { envFlags } from '#common/appConfig'
import { appLimits } from '#common/constants'
import FsCast from './FsCast.vue'
import FsNormal from './FsNormal.vue'

const kinds: Record<string, Component> = {
  ...(!envFlags.ohos && { [appLimits.castTile]: FsCast }),
}

/** The tile of an application, by its `tqeId`. */
export const tileOf = (kind?: string | number): Component => kinds[String(kind ?? '')] ?? FsNormal
