import { type Fields, fieldsOf, own, recordsOf, textOf } from '#common/json'

/** How a column of a node is shown, and where it leads. */
export interface ColumnRule {
  showMode: string
  /** Above 0 its value leads somewhere, with 1 by a double click on the node, too. */
  jump: number
  isHidden: boolean
  /** Without a value, the column is left out. */
  hidesEmpty: boolean
  extraConfig: Fields
}

/** What a table's nodes look like. */
export interface NodeStyle {
  name: string
  /** "user" for people. */
  type: string
  color: string
  textColor: string
  /** Each node brings its own colour. */
  isOwnColour: boolean
  /** By the id of the column. */
  columns: Readonly<Record<string, ColumnRule>>
}

export interface GraphDefinition {
  name: string
  /** A tree of menus, drawn in colours of its own. */
  isMenu: boolean
  /** A report, which the company shows on big screens. */
  isForScreen: boolean
  nodes: Readonly<Record<string, NodeStyle>>
  /** Its tables, in their order. */
  tables: readonly string[]
  /** The columns in which a search marks what it has found. */
  markedColumns: readonly string[]
}
export type Definitions = Readonly<Record<string, GraphDefinition>>

function ruleOf({ viewRule }: Fields): ColumnRule {
  const { showMode, linkJump, viewShow, emptyShow, extraConfig } = fieldsOf(viewRule)
  return {
    showMode: textOf(showMode),
    jump: Number(linkJump) || 0,
    isHidden: textOf(viewShow) === '0',
    hidesEmpty: textOf(emptyShow) === '0',
    extraConfig: fieldsOf(extraConfig),
  }
}

function styleOf(table: Fields): NodeStyle {
  const { color, textColor, colorType } = fieldsOf(table.viewConfig)
  return {
    name: textOf(table.name),
    type: textOf(table.type),
    color: textOf(color),
    textColor: textOf(textColor),
    isOwnColour: colorType === 'nodeData',
    columns: Object.fromEntries(
      recordsOf(table.property).map(column => [textOf(column.columnId), ruleOf(column)]),
    ),
  }
}

function definitionOf(graph: Fields, canCtrlLarge: unknown): GraphDefinition {
  const tables = recordsOf(graph.node)
  const { supportQueryColumnIds } = graph
  return {
    name: textOf(graph.graphName),
    isMenu: graph.graphTheme === 'INTELLI_MENU',
    isForScreen: graph.graphTheme === 'REPORT' && Boolean(canCtrlLarge),
    nodes: Object.fromEntries(tables.map(table => [textOf(table.tableId), styleOf(table)])),
    tables: tables.map(({ tableId }) => textOf(tableId)),
    markedColumns: Array.isArray(supportQueryColumnIds) ? supportQueryColumnIds.map(textOf) : [],
  }
}

/** By its id, how each graph is drawn. */
export function readDefinitions(result: unknown): Definitions {
  const { data, canCtrlLarge } = fieldsOf(result)
  const graphs = Object.entries(fieldsOf(data))
  return Object.fromEntries(graphs.map(([id, graph]) => [id, definitionOf(fieldsOf(graph), canCtrlLarge)]))
}

let kept: { key: string; answer: Promise<Definitions> } | undefined
let users = 0

/** All graphs of a page share what was asked last, for as long as one of them is there. */
export function useDefinitions() {
  users += 1
  return {
    fetch(key: string, ask: () => Promise<unknown>): Promise<Definitions> {
      if (kept?.key === key) return kept.answer
      const entry = { key, answer: ask().then(readDefinitions) }
      kept = entry
      entry.answer.catch(() => {
        if (kept === entry) kept = undefined
      })
      return entry.answer
    },
    leave() {
      users -= 1
      if (!users) kept = undefined
    },
  }
}

export const styleIn = (definition: GraphDefinition | undefined, tableId: string) =>
  own(definition?.nodes ?? {}, tableId)
