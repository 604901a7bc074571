/*
 * Maps the number or name that the service gives a card to a path below the cards folder. Most
 * numbers stand for one path; some hold a table by intent, and cardPathOf then reads the intent
 * from the answer. It does not check that the file exists, which is left to findCard.
 */
import { type Fields, fieldsOf, own, textOf } from '#common/json'
import type { ModelId } from '../types'

/** Where one number stands for several cards, the answer's intent decides; `_` is for all others. */
type ByIntent = Readonly<Record<string, string>>

/** What the service calls its cards → where they lie. */
export const localCardModelMap: Readonly<Record<string, string | ByIntent>> = {
  '-1': 'Hello/Hi',
  '-2': 'ISay',
  '-3': 'Hello/Tips',
  '-5': 'AICard',
  0: 'Loading',
  1: 'SimpleText',
  2: 'ImageViewer',
  6: 'MoreTip',
  15: 'Contract/ContractList',
  16: 'Contract/ContractItem',
  17: 'MeetingAndSchedule',
  18: 'OpenApp',
  19: 'MeetingAndSchedule',
  20: 'Contract/ContractItem',
  23: 'OpenApp',
  25: 'MeetingAndSchedule/List',
  27: 'Media/AudioPlayer',
  28: 'Media/VideoPlayer',
  101: {
    _: 'SimpleText',
    travelApply: 'FK/FKSimpleText',
    CommonExpense: 'FK/FKSimpleText',
    travelStandard: 'FK/FKSimpleText',
  },
  102: {
    _: 'Selector',
    travelApply: 'FK/TravelApplyTransType',
    CommonExpense: 'FK/TravelApplyTransType',
    travelExpense: 'FK/TravelApplyTransType',
  },
  103: 'Selector/BookMeeting',
  104: 'Selector',
  106: {
    TravelExpense: 'FK/VpaResultAction/VpaResultAction',
    travelApply: 'FK/TravelOrder2/TravelApply',
    CommonExpense: 'FK/VpaResultAction/VpaResultAction',
    uploadFiles: 'FK/UploadInvoice/UploadInvoice',
    progressBar: 'FK/UploadInvoice/ProgressBar',
  },
  111: {
    _: 'Selector',
    CommonExpense: 'FK/TravelOrder/TravelOrder',
    travelExpense: 'FK/TravelOrder/TravelOrder',
  },
  112: { _: 'ImageViewer', travelStandard: 'FK/ExpenseStand/ExpenseStand' },
  113: 'SimpleText',
  114: 'KGraph',
  117: 'Weather',
  118: { _: 'MoreTip/MoreRecommend', feikongshanglv: 'FK/GuessLike/GuessLike' },
}

export type CardPath =
  | { path: string }
  /** No card has this number. */
  | 'unknown'
  /** Neither an intent nor a card for all others. */
  | 'nothing'

/** Which card draws an answer. */
export function cardPathOf(modelID: ModelId, data: Fields): CardPath {
  // A string is taken as the path itself and does not pass through the table.
  if (typeof modelID === 'string') return { path: modelID }
  const entry = own(localCardModelMap, modelID)
  if (entry === undefined) return 'unknown'
  if (typeof entry === 'string') return { path: entry }
  const inner = fieldsOf(fieldsOf(data.data).extendParams).intentionName
  // The intent name nested in the answer goes first; sceneCode serves when that one is empty.
  const intent = textOf(inner) || textOf(fieldsOf(data.extendParams).sceneCode)
  // For number 111, travelExpense gives the travel order card; number 101 has no entry for that
  // intent and falls back to SimpleText.
  const path = own(entry, intent) ?? entry._
  // Number 106 has no `_`. Without an intent it gives "nothing"; with an intent it does not know
  // it gives an empty path, which the caller turns into an error tip.
  return path || intent ? { path: path ?? '' } : 'nothing'
}
