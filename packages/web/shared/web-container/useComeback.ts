import { ref } from 'vue'
import { systemClock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { fieldsOf, numberIn } from '#common/json'

/** A page whose process ended comes back by itself, unless that happens again so soon. */
const betweenCrashes = 60_000

/** Says for the service that it is away. The page is its own: it may tell for how long. */
const awayStatuses = [502, 503, 504]
/** The answer's status, whether there is anything in it for a reader, and whether it took the place of the same page. */
const answerScript = `(({ responseStatus, type } = {}) => ({
  status: responseStatus,
  isPage: document.contentType === 'text/html' && !!document.body?.childNodes.length,
  isReloaded: type === 'reload',
}))(performance.getEntriesByType('navigation')[0])`

interface Parts {
  evaluate: (script: string) => Promise<unknown>
  reload: () => unknown
  /** There is nothing to show but that. */
  failed: () => void
}

/** Brings a page back that could not be had. */
export function useComeback({ evaluate, reload, failed }: Parts) {
  const isErrorPage = ref(false)
  /** The page would have to be asked for by its form again, which the user decides. */
  const wantsForm = ref(false)
  const retries = growingPause(5000, 60_000)
  let cancelRetry = () => {}
  /** The one that was asked for, and none to which the user has gone on from there. A page may load itself again. */
  let isFirstPage = true
  let lastCrash = -Infinity

  function retryLater() {
    cancelRetry()
    cancelRetry = systemClock.after(retries.next(), () => void reload())
  }
  function showError(isForm = false) {
    wantsForm.value = isForm
    isErrorPage.value = true
    failed()
  }
  function showFailure() {
    showError()
    retryLater()
  }

  return {
    isErrorPage,
    wantsForm,
    askForForm: () => showError(true),
    showFailure,
    /** A page is asked for. */
    begin() {
      isFirstPage = true
      cancelRetry()
    },
    /** The browser shows a page: the user went back, or its own next try came through. */
    hasPage() {
      if (!isErrorPage.value) return
      isErrorPage.value = false
      cancelRetry()
    },
    /** The page may say nothing but that the service is away. */
    async lookForService() {
      const isFirst = isFirstPage
      const answer = fieldsOf(await evaluate(answerScript).catch(() => undefined))
      if (!isFirst && !answer.isReloaded) return
      const status = numberIn(answer.status)
      if (!status) return
      isFirstPage = false
      if (status >= 500 && !answer.isPage) showFailure()
      else if (awayStatuses.includes(status)) retryLater()
      else retries.reset()
    },
    afterCrash() {
      const isRepeated = performance.now() - lastCrash < betweenCrashes
      lastCrash = performance.now()
      if (isRepeated) showError()
      else void reload()
    },
    end: () => cancelRetry(),
  }
}
