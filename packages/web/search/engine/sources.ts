import type { CategoryHits, CategoryKey, SearchHost } from '../types'
import type { Found } from './fills'
import { localSources } from './localSources'
import { serviceSources } from './serviceSources'

/** What a source is asked. */
export interface Query<Hit> {
  keyword: string
  /** From 1. */
  page: number
  /** The choice where to look. */
  status: number | string
  host: SearchHost
  /** Shows what is there before the rest has come. */
  show(found: Found<Hit>): void
}

/** Rejects when it got no answer. */
export type Source<Key extends CategoryKey> = (
  query: Query<CategoryHits[Key]>,
) => Found<CategoryHits[Key]> | Promise<Found<CategoryHits[Key]>>

/** Messages are read by `messages.ts`, which alone knows how to go on. */
export type Sources = { [Key in Exclude<CategoryKey, 'message'>]: Source<Key> }

export const sources: Sources = { ...localSources, ...serviceSources }
