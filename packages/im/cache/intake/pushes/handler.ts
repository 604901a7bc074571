import type { Push } from '#im/client'
import { KWIMCache } from '../../cache'
import type { LATER_MESSAGE, TRAMSPARENT_TYPE } from '../../config/vocabulary'

type ValueOf<Table> = Table[keyof Table]
export type PushCategory = ValueOf<typeof TRAMSPARENT_TYPE> | ValueOf<typeof LATER_MESSAGE>

export type PushHandler = (push: Push) => void | Promise<void>

/** What the pushes of each category do. */
export type PushHandlers = { [Name in PushCategory]?: PushHandler }

/** Whom an address stands for. */
export const idIn = (address: unknown): string => KWIMCache.chat.getJIDUtil().getID(address) ?? ''

export const textsIn = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])

export const hasAttributes = ({ attributes }: Push): boolean => Object.keys(attributes).length > 0
