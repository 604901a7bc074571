import { type Fields, numberIn, textOf } from '#common/json'
import type { FileScope } from '#common/actions/files'
import { vuexBridge } from '#common/vuexBridge'

/** Records of files come from messages, the library and favourites, and name their fields differently. */
export const extensionOf = ({ fileExt, type }: Fields): string => textOf(fileExt) || textOf(type)

export const sizeOf = ({ size, longFileSize }: Fields): number =>
  numberIn(size) || numberIn(longFileSize) || 0

export const tenantOf = ({ ytenantId, qz_id: space }: FileScope): string =>
  ytenantId || vuexBridge.getTenantIdBySpaceId(space ?? '')
