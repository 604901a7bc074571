import { envFlags } from './appConfig'
import { deploymentSettings } from './deployment'
import type { Fields } from './json'

/** Kind of a favourite → content type of the message that it becomes. */
const contentTypes: Record<number, number> = {
  2: 8,
  3: 0,
  4: 10,
  5: 2,
  6: 2,
  7: 4,
  8: 15,
  9: 2,
  10: 128,
}
export const favTypeToContentType = (kind: number | string): number | undefined => contentTypes[Number(kind)]

export interface PlaceOnMap {
  longitude?: number | string
  latitude?: number | string
  path?: string
}

/**
 * Gives a place the picture of its map. Which map service draws it is the deployment's choice: its address,
 * with the names of these values in "${}".
 */
export function buildStaticMapUrl<Place extends PlaceOnMap>(place: Place): Place {
  const { longitude, latitude } = place
  const values: Fields = {
    longitude,
    latitude,
    zoom: 10,
    size: '246*185',
    marker: 'A',
    key: deploymentSettings.staticMapKey,
  }
  const address = deploymentSettings.servicePaths.staticMap ?? ''
  place.path = address.replace(/\$\{(\w+)\}/g, (_, name: string) =>
    encodeURIComponent(String(values[name] ?? '')),
  )
  return place
}

/**
 * The address of a picture's small version. Pictures without an address of their own lie with the IM service,
 * whose client knows the way (`getFileUrl`; 2 asks for the small one).
 */
export function getThumbUrl(
  path: string | undefined,
  getFileUrl: (file: string, mediaType: 2) => string | undefined,
  isPrivate = envFlags.privateStage,
): string | undefined {
  if (!path) return path
  if (!/^https?:\/\//i.test(path)) return getFileUrl(path, 2)
  if (isPrivate && /[?&]attachId=/.test(path)) return getFileUrl(path, 2)
  return /\.(thumb|middle)\.jpg$/.test(path) ? path : `${path}.thumb.jpg`
}
