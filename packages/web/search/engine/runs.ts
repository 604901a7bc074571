import { onScopeDispose } from 'vue'
import type { Clock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { newestRequest } from '#common/newestRequest'
import { lastingRefusal } from '#http/serviceError'
import type { CategoryKey, SearchCategory } from '../types'

/** After so long, what stands below a category waits for it no longer. */
const slowAfter = 1000

function newRun(clock: Clock) {
  let cancel = () => {}
  return {
    newest: newestRequest(),
    isBusy: false,
    pause: growingPause(2000, 30_000),
    isRefused: lastingRefusal(),
    after(time: number, run: () => void) {
      cancel()
      cancel = clock.after(time, run)
    },
    stop: () => cancel(),
  }
}

/** What each category is looking for at present: its newest request begins at once, and wins. */
export function categoryRuns(clock: Clock) {
  const runs = new Map<CategoryKey, ReturnType<typeof newRun>>()
  const runOf = (type: CategoryKey) => runs.get(type) ?? runs.set(type, newRun(clock)).get(type)!

  function dropAll() {
    for (const { newest, stop } of runs.values()) {
      newest.drop()
      stop()
    }
    runs.clear()
  }
  onScopeDispose(dropAll)

  return {
    /** What it returns says whether the answer is still wanted. A quiet request shows no loading. */
    begin(category: SearchCategory, isQuiet = false): () => boolean {
      const run = runOf(category.type)
      run.isBusy = true
      if (!isQuiet) run.isRefused = lastingRefusal()
      category.isLoading ||= !isQuiet
      category.isSlow = false
      run.after(slowAfter, () => void (category.isSlow = category.isLoading))
      return run.newest.begin()
    },

    /** After a failure it stays busy until `retry` has asked again. */
    end(category: SearchCategory, hasFailed = false): void {
      const run = runOf(category.type)
      run.stop()
      run.isBusy = hasFailed
      if (!hasFailed) run.pause.reset()
      category.isLoading = category.isSlow = false
      category.hasFailed = hasFailed
    },

    isBusy: (type: CategoryKey) => runOf(type).isBusy,

    /**
     * Asks again, each time later, and not for ever where the service refuses it. A request that comes before takes its
     * place.
     */
    retry({ type }: SearchCategory, ask: () => void, reason?: unknown): void {
      const run = runOf(type)
      if (run.isRefused(reason)) run.isBusy = false
      else run.after(run.pause.next(), ask)
    },

    /** Nothing that is on its way is wanted any more. */
    dropAll,
  }
}

export type CategoryRuns = ReturnType<typeof categoryRuns>
