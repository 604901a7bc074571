import type { DownloadItem } from '#constant/records'

/** A download in the list of a browser window. */
export interface DownloadRecord extends DownloadItem {
  /** False when the file of a complete download is known to be gone. Not kept. */
  exists?: boolean
}

/** What the panel of downloads says. The window that opens it looks the texts up. */
export const downloadLabels = {
  title: '最近下载',
  clearTip: '清空下载记录',
  empty: '暂无下载记录',
  openFolder: '打开所在文件夹',
  copyLink: '复制下载链接',
  remove: '从列表中删除',
  redownload: '重新下载',
  removed: '已删除',
  cancelled: '已取消',
  failed: '下载失败',
  close: '关闭',
} as const
export type DownloadLabels = Record<keyof typeof downloadLabels, string>

export interface DownloadAction {
  type: 'open' | 'folder' | 'copy' | 'remove' | 'clear' | 'redownload'
  /** Of the record; "clear" has none. */
  id?: string
}
