/*
 * Ties together the lists, the banners and the loading state of the application centre. Stored
 * lists and the last banner bridge the time until the service answers, and requests that fail are
 * tried again. Returning to the page, a change of space or language and events from the editors
 * each start the part of the loading they need. Each load begins a new request, so answers to an
 * older one no longer set the state.
 */
import { onBeforeUnmount, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, isError } from '#http'
import { untilAnswered, untilDone } from '#http/untilAnswered'
import { Toast, useBusEvents } from '#web/base'
import { useAppLists } from '#web/shared/applications/appLists'
import { useKeptPage } from '#web/shared/web-container/useKeptPage'
import { useBanners } from './useBanners'

const tell = (isDone: boolean) =>
  void Toast({
    message: lang(isDone ? '刷新成功！' : '刷新失败，请稍后重试'),
    type: isDone ? 'success' : 'fail',
    position: 'top',
  })

/** What the centre shows, and when it asks for it anew. */
export function useCentre() {
  const lists = useAppLists()
  const banners = useBanners()

  const loading = newestRequest(() => vuexBridge.getLogonUser()?.qz_id)
  /** How it stands with the lists, for as long as there are none to show. */
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const language = () => vuexBridge.getLanguage().alias
  let askedIn = language()

  /** Asks again until both lists have come. `told` hears how the first try went. */
  function load(told?: (isDone: boolean) => void) {
    const isWanted = loading.begin()
    // Remembers the language of this request, so that `changeLanguages` can tell whether the lists
    // on hand are in the current one.
    askedIn = language()
    let tellOnce = told
    const hear = (isDone: boolean) => () => {
      if (isWanted()) state.value = isDone ? 'ready' : 'failed'
      tellOnce?.(isDone)
      // Cleared after the first outcome, so further tries do not bring up a toast each. The state
      // still follows them and can go from `failed` to `ready`.
      tellOnce = undefined
    }
    untilAnswered(
      async ({ success, error }: { success: () => void; error: (reason: ServiceError) => void }) => {
        const sent = await Promise.all([lists.loadCommon(), lists.loadAll()])
        // One failed list is enough to count as a failure, and the next try asks for both again.
        const failure = sent.find(isError)
        if (failure) error(failure)
        else success()
      },
      { success: hear(true), error: hear(false) },
      { event: '应用中心', isWanted },
    )
  }

  const loadingCommon = newestRequest(() => vuexBridge.getLogonUser()?.qz_id)

  function loadCommon() {
    // Has its own request, so loading the common list alone does not make a running load of both
    // lists outdated.
    const isWanted = loadingCommon.begin()
    untilDone(lists.loadCommon, { event: '常用应用', isWanted })
  }

  function refresh(told?: (isDone: boolean) => void) {
    banners.load()
    load(told)
  }

  if (!lists.categories.length) void lists.showStored()
  banners.begin()
  load()

  let isFirstVisit = true
  useKeptPage(
    'Application',
    path => path.startsWith('/main/application'),
    () => {
      // The set-up above has already asked for everything; without the flag the first visit would
      // ask twice.
      if (!isFirstVisit) refresh()
      isFirstVisit = false
    },
  )

  useBusEvents({
    onSpaceChanged() {
      // `useZone` listens to this and checks the user's right again for the new space.
      $eventbus.$emit('refreshIsSuperManageRightOnQzChanged')
      void lists.showStored()
      // Only a change of space goes back to `loading`; an ordinary refresh leaves the state alone
      // until an answer comes.
      state.value = 'loading'
      banners.begin()
      load()
    },
    /** A new space sets the language too; most often it is the same one. */
    changeLanguages() {
      lists.show()
      // The lists are shown anew in any case, but requested only if they were asked for in another
      // language.
      if (askedIn !== language()) refresh()
    },
    refreshApplication: () => refresh(tell),
    refreshCommonAppData: loadCommon,
    addTenantAppSucessRefreshCommonData: loadCommon,
    // Wrapped so that whatever the event carries is not taken for `told`.
    addAccountAppSucessRefreshData: () => load(),
    refreshAdsData(given: unknown[], isReload?: boolean) {
      if (isReload) banners.load()
      else banners.show(given as Parameters<typeof banners.show>[0])
    },
  })
  onBeforeUnmount(() => {
    loading.drop()
    loadingCommon.drop()
  })

  return { lists, state, ...banners, refresh: () => refresh(tell) }
}
