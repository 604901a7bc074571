import { isExtension } from '#constant/fileNames'
import { type Fields, numberIn, textOf } from '#common/json'
import type { FileScope } from '#common/actions/files'
import { vuexBridge } from '#common/vuexBridge'

/**
 * Records of files come from messages, the library and favourites, and name their fields differently. Nothing where they
 * hold what is no extension: it becomes part of a path.
 */
export const extensionOf = ({ fileExt, type }: Fields): string =>
  [fileExt, type].map(textOf).find(isExtension) ?? ''

export const sizeOf = ({ size, longFileSize }: Fields): number =>
  numberIn(size) || numberIn(longFileSize) || 0

export const tenantOf = ({ ytenantId, qz_id: space }: FileScope): string =>
  ytenantId || vuexBridge.getTenantIdBySpaceId(space ?? '')
