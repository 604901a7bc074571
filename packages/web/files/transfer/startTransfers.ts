import { debounceCall } from '#common/calls'
import { $eventbus } from '#common/eventbus'
import { whenStarted } from '#common/idle'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, hearShell } from '#common/shell'
import type { HostParts } from './transferHost'

/** The window of the built-in browser has no transfers of its own. */
function listenToBrowser() {
  const download = debounceCall(
    (data: unknown) => void pageActions.startLibraryDownload({ data, fromBrowser: true }).catch(() => {}),
    500,
  )
  return hearShell({
    'browser.downloadFile': download,
    'browser.tosee': () => void askShell('win-focus').then(() => $eventbus.$emit('showTransferFileList')),
  })
}

/**
 * Opens the transfers of this page, whose list is no part of the start. What is asked of them before it is loaded is
 * asked once more then. Which transfers outlive the client's end is decided by `updateSqliteData`.
 */
export function startTransfers(parts: HostParts): () => void {
  const early: (() => void)[] = []
  let isWaiting = true
  let end = () => {}

  async function open() {
    try {
      const { startTransferHost } = await import('./transferHost')
      if (!isWaiting) return
      stopWaiting()
      end = startTransferHost(parts)
      for (const ask of early) ask()
    } catch (error) {
      // the next who needs it tries again
      logger.error({ message: '加载传输列表失败', extra: { error } })
    }
  }

  function keep(ask: () => void) {
    early.push(ask)
    void open()
  }
  const endHearing = $eventbus.hear({
    addTransferFile: request => keep(() => $eventbus.$emit('addTransferFile', request)),
    removeTransferFile: file => keep(() => $eventbus.$emit('removeTransferFile', file)),
    retryTransferFile: id => keep(() => $eventbus.$emit('retryTransferFile', id)),
    showTransferFileList: source => keep(() => $eventbus.$emit('showTransferFileList', source)),
    handleWasteData: () => void early.push(() => $eventbus.$emit('handleWasteData')),
  })
  const stopPreparing = whenStarted(() => void open())

  function stopWaiting() {
    isWaiting = false
    endHearing()
    stopPreparing()
  }

  const endBrowser = listenToBrowser()
  return () => {
    if (isWaiting) stopWaiting()
    endBrowser()
    end()
  }
}
