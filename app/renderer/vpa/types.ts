import type { Fields } from '#common/json'

/** Names a card: a number of the service's table, or the path of a card. */
export type ModelId = number | string

/** What the card loader reads of an entry; the other fields belong to the card. */
export interface CardRecord extends Fields {
  modelID?: ModelId
  data?: unknown
}

/** Everything in a conversation is an entry of one list: questions, answers, dividers. */
export interface AnswerItem {
  id: string
  data: CardRecord
}

export interface Question extends Fields {
  msg: string
  /** False asks without showing the question. */
  display?: boolean
  /** The card whose button this question names. */
  needConfirm?: string
  extendAttribute?: unknown
  customCollectData?: unknown
}

/** What happened to an entry since it stands in the list. */
export interface EntryMeta {
  index: number
  /** Set once what the language model writes has ended, whatever its end. */
  status?: 'generated' | 'error'
  /** The stream was a plain reply: its entries take this one's place. */
  noStream?: boolean
  sent?: boolean
  opened?: boolean
  /** The card has done what it was there for. One that has not goes on when the page comes back. */
  done?: boolean
  /** How the attendance application has answered. */
  signIn?: { code: number; message: string }
  rating?: 'liked' | 'disliked'
  /** A streamed answer, once it has ended. */
  answer?: { text: string; feedbackId: string; similar: string[] }
}

/** "0": open; "1": the user has chosen by saying its name; "2": that was answered. */
export interface ButtonStatus {
  status: string
  btnName: string
  btnList: { name: string }[]
}

/** What each card gets. */
export interface CardProps {
  id: string
  modelID?: ModelId
  /** 2 for the client's own cards, 1.2 for downloaded ones. */
  step?: number
  data: Fields
}

/** The assistant that questions go to. */
export interface DigitalRobot extends Fields {
  id: string
  digitalCode: string
  name: string
}

export const SystemRobot: DigitalRobot = {
  id: 'SystemRobot',
  digitalCode: 'digital-SystemRobot',
  name: 'Nimbo',
}
