import { onScopeDispose, ref } from 'vue'
import { attempt } from '#common/attempt'
import type { DownloadAction, DownloadRecord } from '#common/browserDownloads'
import { isProgram } from '#common/isProgram'
import { lang } from '#common/language'
import { askShell, hearShell } from '#common/shell'
import type { DownloadItem } from '#constant/records'
import { showNotice } from '../openOverlay'
import { useDownloadList } from './useDownloadList'
import { useDownloadPanel } from './useDownloadPanel'

interface Tabs {
  /** Page id of the shown tab. */
  currentTab(): number | undefined
  /** Gives the keyboard back to it. */
  returnToTab(): unknown
  /** In a tab that does not come forward. */
  openBehind(url: string): unknown
}

/** The downloads of a browser window: their list, its panel, and what the user asks there. */
export function useDownloads({ currentTab, returnToTab, openBehind }: Tabs) {
  const list = useDownloadList()
  const { downloads } = list
  /** One has come in that the user has not looked at. */
  const hasUnseenDownload = ref(false)
  const panel = useDownloadPanel(downloads, {
    beforeOpen() {
      hasUnseenDownload.value = false
      void list.followLostDownloads()
      void list.refreshDownloadExistence()
    },
    afterClose: returnToTab,
  })

  function recordDownloadDone(item: DownloadItem) {
    list.recordDownloadDone(item)
    const isListed = downloads.value.some(({ id }) => id === item.id)
    if (isListed && item.state === 'completed' && !panel.downloadPanelOpen.value)
      hasUnseenDownload.value = true
  }

  async function openDownloadFile(record: DownloadRecord) {
    if (record.state !== 'completed' || !record.savePath) return
    // any page can offer a program under the name of a document
    if (isProgram(record.savePath)) return openDownloadFolder(record)
    const { ok, missing } = await askShell('browser.openDownloadedFile', record.savePath)
    if (ok) return
    if (missing) record.exists = false
    const text = missing ? lang('文件已被移除或损坏') : lang('文件无法打开，可能没有安装对应的程序')
    void showNotice(text, { type: 'fail' })
  }
  async function openDownloadFolder({ savePath }: DownloadRecord) {
    if (savePath) await askShell('shell-showItemInFolder', { fullPath: savePath })
  }
  async function copyDownloadUrl({ url }: DownloadRecord) {
    if (!url) return
    await askShell('browser.copyText', url)
    void showNotice(lang('链接已复制'))
  }
  const removeDownload = ({ id }: DownloadRecord) => list.remove([id])
  function clearDownloads() {
    list.remove(downloads.value.map(({ id }) => id))
    hasUnseenDownload.value = false
  }
  async function redownload({ url, savePath }: DownloadRecord) {
    if (!url) return
    if (savePath) await askShell('browser.markRedownload', { url, savePath })
    const tab = currentTab()
    await (tab ? askShell('browser.downloadURL', tab, url) : openBehind(url))
  }

  const actions: Record<string, (record: DownloadRecord) => unknown> = {
    open: openDownloadFile,
    folder: openDownloadFolder,
    copy: copyDownloadUrl,
    remove: removeDownload,
    redownload,
  }
  function onPanelAction({ type, id }: DownloadAction) {
    if (type === 'clear') return clearDownloads()
    const record = downloads.value.find(each => each.id === id)
    const run = Object.hasOwn(actions, type) ? actions[type] : undefined
    if (record && run) void attempt('处理下载记录', () => run(record))
  }

  const stopHearing = hearShell({
    'browser.download.updated': list.recordDownloadProgress,
    'browser.download.done': recordDownloadDone,
    'browser.download.action': onPanelAction,
    'browser.download.panelClosed': panel.onPanelClosed,
  })
  onScopeDispose(stopHearing)

  return {
    ...list,
    ...panel,
    hasUnseenDownload,
    recordDownloadDone,
    onPanelAction,
    /** Any press on the window's own page closes the panel, but for one on its button: that decides itself. */
    maybeCloseDownloadPanel({ target }: Pick<MouseEvent, 'target'>) {
      if (!(target as Element).closest?.('.download-button')) panel.closeDownloadPanel()
    },
  }
}
export type Downloads = ReturnType<typeof useDownloads>
