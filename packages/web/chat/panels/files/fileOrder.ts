/**
 * Holds the orders a file list can be sorted by, in titled groups of two opposite directions, each
 * with its code and its texts.
 */
export interface FileOrder {
  code: number
  /** In the menu, and on the button. */
  entry: string
  label: string
}

const order = (code: number, entry: string, label: string): FileOrder => ({ code, entry, label })

export const fileOrders: { title: string; orders: FileOrder[] }[] = [
  {
    title: '更新时间',
    orders: [order(4, '从近到远', '按时间从近到远'), order(3, '从远到近', '按时间从远到近')],
  },
  { title: '文件名称', orders: [order(1, '从A到Z', '按名称从A到Z'), order(2, '从Z到A', '按名称从Z到A')] },
  {
    title: '文件大小',
    orders: [order(6, '从大到小', '按大小从大到小'), order(5, '从小到大', '按大小从小到大')],
  },
]

/**
 * Taken by position, so moving the groups or their entries changes which order this is.
 */
export const newestFirst = fileOrders[0]!.orders[0]!
