/**
 * Types the values of search events. Both tab events may come without `mode`, so a handler must
 * treat 'getMore' as the special case.
 */
export interface SearchEvents {
  /** With true the input loses the focus too. */
  closeSearchList: [blur?: boolean]
  focusSearchInput: [place?: { tabType?: string }]
  onSetKeyword: [text: string]
  onFocus: []
  onGlobalSearchKeydown: [event: KeyboardEvent]
  onSelectedTabContent: [tab: string | number, mode?: 'getMore']
  onViewAggregateMsgGoBack: []
  onSelectedTab: [tab: string | number, mode?: 'getMore']
  onSaveSearchRecord: [keyword: string]
  onViewAggregateMsg: [search: { text: string }]
}
