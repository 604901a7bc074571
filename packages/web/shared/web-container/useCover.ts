import { ref, watch } from 'vue'

const firstCoverLasts = 5000
const staysAfterStop = 500

/** Lies over a page until there is something to see of it. */
export function useCover(hidden: () => void) {
  const loading = ref(true)
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let isThere = false
  let isLate = false
  watch(loading, shown => shown || hidden())

  const hide = () => void (loading.value = false)
  const after = (time: number, run: () => void) => void timers.add(setTimeout(run, time))
  const hideSoon = () => after(staysAfterStop, hide)
  const end = () => {
    timers.forEach(clearTimeout)
    timers.clear()
  }

  return {
    loading,
    hide,
    hideSoon,
    end,
    /** For a page that was asked for. */
    show() {
      end()
      isThere = isLate = false
      loading.value = true
    },
    /** What there is of a slow page is shown. Before anything is there, the cover tells at least that it is on its way. */
    hideWhenLate() {
      after(firstCoverLasts, () => {
        isLate = true
        if (isThere) hide()
      })
    },
    /** Something has come of the page. */
    pageIsThere() {
      isThere = true
      // it is painted a moment later
      if (isLate) hideSoon()
    },
  }
}
