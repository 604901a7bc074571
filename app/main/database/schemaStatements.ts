import { type Index, type Table, dbSchema } from '#constant/dbSchema'

const createTable = ({ name, indexs }: Table) => {
  const columns = Object.entries(indexs).map(([column, type]) => `${column} ${type}`)
  return `CREATE TABLE IF NOT EXISTS ${name} (${columns.join(',')});`
}

export const createIndex = (table: string, { indexName, columns, unique, where }: Index) =>
  `CREATE ${unique ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS ${indexName} ON ${table} (${columns.join(',')})` +
  (where ? ` WHERE ${where}` : '')

/** Every table of the schema, each followed by its indexes. What exists stays as it is. */
export const schemaStatements = (dbSchema.tables as readonly Table[]).map(table => ({
  table: table.name,
  statements: [createTable(table), ...(table.indexList ?? []).map(index => createIndex(table.name, index))],
}))
