import type { Fields } from '#common/json'

/** What the page around a graph is told when a node, or the link below it, is used. */
export interface GraphEvent extends Fields {
  id?: string
  name?: string
  property?: Fields[]
  tableId?: string
  /** "user" for people. */
  type?: string
  appId?: string
  appParams?: { action?: string; data?: Fields }
  /** The whole graph, for the sign that there are more. */
  url?: string
}

export interface GraphRequest {
  method: 'GET' | 'POST'
  url: string
  param: Fields
}

/** What a page hands to the graph that it shows. */
export interface GraphInputs {
  /** The question, or the JSON text of what an analysis of it has found already. */
  keyword?: string
  kgid?: string
  /** The id stands for several graphs. */
  syct?: boolean | string
  requestBase?: string
  /** How far from its answer the graph reaches. */
  level?: number
  /** So many nodes are drawn at most; -1 for all. */
  max?: number
  limitType?: string
  getRequestHeader?: () => Record<string, string>
  /** Sends the requests in place of the page. */
  requestFun?: (request: GraphRequest) => Promise<unknown>
  /** A keyword has been answered, or not: then there are no results. */
  onSearch?: (results: readonly unknown[], done: () => void) => void
  onClick?: (event: GraphEvent) => void
  onDblClick?: (event: GraphEvent) => void
  setActiveUrl?: (address: string) => void
  /** Asks the service of the workbench in which the page stands. */
  dcjudge?: boolean
  /** A document's graph, by its code, in place of a keyword's. */
  graphFlag?: boolean | string
  graphCode?: string
  ids?: readonly unknown[]
  tenantId?: string
  screenButton?: boolean
  showEdgeText?: boolean
  tooltips?: boolean
  background?: string
  answerColor?: string
  btnColor?: string
  showAnswer?: boolean
  /** Answers that the page has already. */
  groupedData?: readonly Fields[]
  /** "mix": the answers come from single graphs and from merged ones. */
  searchType?: string
  /** With a legend, a list of the graphs and what is known of the chosen node. */
  switchGraph?: boolean
  onGraphChange?: (persons: { appId: string; data: { id: string; user_id: string }[] }) => void
  /** A menu that alone answers opens by itself. */
  opensMenu?: boolean
  /** Who answers a question; without it, the assistant's robot is told. */
  onPersons?: (found: {
    entity_kind: string
    text: readonly string[]
    query_word: string
    type: string
  }) => void
}
