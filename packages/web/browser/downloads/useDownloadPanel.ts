/*
 * Opens, feeds and closes the overlay page that shows the downloads. The page id holds the state:
 * 0 means closed, and downloadPanelOpen follows from it. While the panel is open, changes to the
 * list are sent over, throttled. A closing, from here or reported to onPanelClosed, resets the id,
 * notes the time and runs afterClose.
 */
import { computed, onScopeDispose, ref, type Ref, watch } from 'vue'
import { downloadLabels, type DownloadLabels, type DownloadRecord } from '#common/browserDownloads'
import { throttleCall } from '#common/calls'
import { lang } from '#common/language'
import { askShell, bridge } from '#common/shell'
import { openOverlay, tellOverlay } from '../openOverlay'

const route = 'DownloadPanel'
const tellPause = 200
/** A press on the button closes the panel too, before the click on it comes. */
const reopenPause = 250

interface Parts {
  beforeOpen(): unknown
  afterClose(): unknown
}

/** The panel that shows the list lies over the tabs, in a page of its own. */
export function useDownloadPanel(downloads: Ref<DownloadRecord[]>, { beforeOpen, afterClose }: Parts) {
  const downloadPanelWcId = ref(0)
  const downloadPanelOpen = computed(() => downloadPanelWcId.value > 0)
  const isOpening = ref(false)
  // Lets the very first press through, as no closing came before it.
  let lastPanelCloseAt = -Infinity

  const props = () => ({
    // The shell takes plain records alone.
    downloads: downloads.value.map(record => ({ ...record })),
    host: bridge()?.browserInfo.webContentsId ?? 0,
    labels: Object.fromEntries(
      Object.entries(downloadLabels).map(([key, text]) => [key, lang(text)]),
    ) as DownloadLabels,
  })
  const tell = throttleCall(() => {
    if (downloadPanelOpen.value) tellOverlay(downloadPanelWcId.value, route, props())
  }, tellPause)
  watch(downloads, tell, { deep: true })

  async function openDownloadPanel() {
    if (isOpening.value || downloadPanelOpen.value) return
    isOpening.value = true
    try {
      beforeOpen()
      // Stays 0 when the overlay could not be had, so the next press tries again.
      downloadPanelWcId.value = (await openOverlay(route, props)) ?? 0
    } finally {
      isOpening.value = false
    }
  }

  function onPanelClosed() {
    downloadPanelWcId.value = 0
    // performance.now() does not jump when the computer's clock is set.
    lastPanelCloseAt = performance.now()
    afterClose()
  }
  function closeView() {
    // It may have closed itself in the same moment.
    if (downloadPanelOpen.value) askShell('browser.closeView', downloadPanelWcId.value).catch(() => {})
  }
  onScopeDispose(closeView)
  function closeDownloadPanel() {
    if (!downloadPanelOpen.value) return
    // Must come before onPanelClosed(), which resets the id that this call needs.
    closeView()
    onPanelClosed()
  }

  function toggleDownloadPanel() {
    if (isOpening.value) return
    if (downloadPanelOpen.value) closeDownloadPanel()
    else if (performance.now() - lastPanelCloseAt >= reopenPause) void openDownloadPanel()
  }

  return {
    downloadPanelWcId,
    downloadPanelOpen,
    openDownloadPanel,
    closeDownloadPanel,
    toggleDownloadPanel,
    onPanelClosed,
  }
}
