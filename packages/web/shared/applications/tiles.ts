/*
 * Picks the component that draws an application's tile; kinds that are unknown, empty or absent
 * get `FsNormal`.
 */
import type { Component } from 'vue'
import { envFlags } from '#common/appConfig'
import { appLimits } from '#common/constants'
import FsCast from './FsCast.vue'
import FsEcm from './FsEcm.vue'
import FsNormal from './FsNormal.vue'
import FsRq from './FsRq.vue'
import FsVexlo from './FsVexlo.vue'

/**
 * Keys are strings, so `1301` and `'1301'` find the same tile. On ohos the cast entry is left out.
 */
const kinds: Record<string, Component> = {
  ...(!envFlags.ohos && { [appLimits.castTile]: FsCast }),
  1301: FsVexlo,
  1302: FsRq,
  1303: FsEcm,
}

/** The tile of an application, by its `tqeId`. */
export const tileOf = (kind?: string | number): Component => kinds[String(kind ?? '')] ?? FsNormal
