import { type Fields, fieldsOf, numberIn, recordsOf, textOf } from '#common/json'

/** A picture as its page describes it. Fields that are not read here go back to that page untouched. */
export interface PreviewImage extends Fields {
  readonly id: string
  readonly path: string
  readonly name: string
  /** File extension or media type. */
  readonly type: string
  /** Bytes; 0 when unknown. */
  readonly size: number
  readonly from?: Fields
}

export type SetType = 'edit' | 'view_edit' | 'hideCollection' | undefined

export interface ImageSet {
  images: readonly PreviewImage[]
  /** The one that is shown first. */
  index: number
  type: SetType
  tenantId?: string
  entityType: unknown
}

const setTypes = ['edit', 'view_edit', 'hideCollection'] as const

function readImage(value: unknown): PreviewImage {
  const image = fieldsOf(value)
  const { id, path, name, type, size, from } = image
  return {
    ...image,
    id: textOf(id),
    path: textOf(path),
    name: textOf(name),
    type: textOf(type).toLowerCase(),
    size: numberIn(size) ?? 0,
    from: from ? fieldsOf(from) : undefined,
  }
}

export const isGif = ({ type }: PreviewImage) => type.endsWith('gif')

/** Nothing for a message without pictures. Of two with one address the later one counts. */
export function readImageSet(body: unknown): (ImageSet & { current: PreviewImage }) | undefined {
  const { imgData, tenantId, entityType } = fieldsOf(body)
  const { imgs, curImg, type } = fieldsOf(imgData)
  const current = readImage(curImg)
  if (!current.path) return undefined
  const all = recordsOf(imgs).map(readImage)
  const found = all.findLastIndex(({ path }) => path === current.path)
  return {
    images: found < 0 ? [current] : all,
    index: Math.max(found, 0),
    current,
    type: setTypes.find(known => known === type),
    tenantId: textOf(tenantId) || undefined,
    entityType,
  }
}
