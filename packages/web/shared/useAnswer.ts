import { onScopeDispose, ref, watch } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#http/untilAnswered'
import { ServiceError, isError } from '#http'
import { isRefused } from '#http/serviceError'
import { Toast, useCommonStore } from '#web/base'

interface AnswerOptions<Data> {
  /** For the log. */
  event?: string
  ask: () => Promise<Data | ServiceError>
  take: (data: Data) => void
  /** Nobody is told of a failure. */
  isQuiet?: boolean
}

/** A few calls reject where the others answer with the error. What went wrong there is nothing for the user to read. */
const asError = (reason: unknown) =>
  isError(reason) ? reason : new ServiceError({ code: 'ERR_REQUEST', message: '' })

/**
 * What a page shows of the service. It is asked for again until it has come or the service says no; the user hears of
 * the first failure alone. The newest `load` wins, and none is of use when the page has gone.
 */
export function useAnswer<Data>({ event = '页面内容', ask, take, isQuiet = false }: AnswerOptions<Data>) {
  const isLoading = ref(false)
  const hasFailed = ref(false)
  const loading = newestRequest()

  function load() {
    const isNewest = loading.begin()
    let isOver = false
    let isKnown = isQuiet
    isLoading.value = true
    untilAnswered(
      ({ success, error }: { success: (data: Data) => void; error: (reason: ServiceError) => void }) =>
        void ask()
          .catch(asError)
          .then(reply => (isError(reply) ? error(reply) : success(reply))),
      {
        success(data: Data) {
          if (!isNewest()) return
          isLoading.value = hasFailed.value = false
          take(data)
        },
        error(reason: ServiceError) {
          isOver = isRefused(reason)
          isLoading.value = false
          hasFailed.value = true
          if (!isKnown && reason.response.message) Toast(reason.response.message)
          isKnown = true
        },
      },
      { event, isWanted: () => isNewest() && !isOver },
    )
  }

  const common = useCommonStore()
  watch(
    () => common.onLine,
    isOnLine => isOnLine && hasFailed.value && load(),
  )
  onScopeDispose(loading.drop)

  /** No answer is wanted any more. */
  function drop() {
    loading.drop()
    isLoading.value = hasFailed.value = false
  }

  return { isLoading, hasFailed, load, drop }
}
