import { onBeforeUnmount } from 'vue'
import { whenIdle } from '#common/idle'
import { newestRequest } from '#common/newestRequest'
import { untilDone } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { useBusEvents } from '#web/base'
import { admitted } from '#web/base/store/session'
import { useAppLists } from '#web/shared/applications/appLists'

/** Keeps the applications of the user's tenant, for whoever looks one up: in memory and in the local database. */
export function useApplications() {
  const lists = useAppLists()
  const loading = newestRequest(() => vuexBridge.getLogonUser()?.qz_id)

  async function load() {
    const isWanted = loading.begin()
    await lists.showStored()
    await admitted()
    untilDone(lists.loadAll, { event: '全部应用', isWanted })
  }

  const begin = () => void load()
  /** The centre and the contacts show at the click: their code is there by then. */
  const prepare = () =>
    Promise.all([import('#web/application/ApplicationView.vue'), import('#web/contacts/pages/index')]).catch(
      () => {},
    )
  const cancel = whenIdle(() => void load().then(prepare))
  useBusEvents({ onSpaceChanged: begin })
  onBeforeUnmount(() => {
    cancel()
    loading.drop()
  })
}
