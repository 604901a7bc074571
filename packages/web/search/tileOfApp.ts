import type { Component } from 'vue'
import { appLimits } from '#common/constants'
import { tileOf } from '#web/shared/applications/tiles'

/** Casting the screen goes by either of an application's ids, all others by the one of their kind. */
export function tileOfApp({ tqeId, id = tqeId }: { tqeId?: unknown; id?: unknown }): Component {
  const isCast = [tqeId, id].some(one => String(one) === appLimits.castTile)
  return tileOf(isCast ? appLimits.castTile : String(id))
}
