/*
 * Keeps the state of an application picker and carries out the clicks on its rows. The rows come
 * from the selected category or, while there is a keyword, from the last search, and are marked by
 * whether the edited list holds them. A click waits for `settling` and then either changes the
 * given array in place, when there is a scene, or asks the service. One waiting click is kept for
 * all rows together, so a new one replaces it whichever row it was on.
 */
import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import { AppEditorScene, appLimits } from '#common/constants'
import { type Clock, systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { reportUsage } from '#common/shell'
import { Toast, oneAtATime, useTenantStore } from '#web/base'
import type { ListedApp, ListedCategory } from '#web/shared/applications/appCache'
import { allOf, filterUnsupportedApps, isNamed } from '#web/shared/applications/appList'
import { changeCommonApps } from '#web/shared/applications/listChanges'
import { findStoredApps, updateLocalApp } from '#web/shared/applications/storedApps'

/** A copy of an application for the picker. */
export interface PickerRow extends ListedApp {
  /** It is not in the list: the button adds it. */
  isRemoveStatus: boolean
}

export interface PickerProps {
  superTabsArr?: ListedCategory[]
  /** The list that is edited: in a scene in place, else at the service. */
  commonAppArr?: ListedApp[]
  /**
   * Any non-empty scene makes clicks edit `commonAppArr` itself; the navigation scene also hides
   * the tenant's entries and limits the length.
   */
  sceneType?: string
  /**
   * A CSS length, as it goes into a `calc()`: 560px puts messages 211px above the middle (280 −
   * 69).
   */
  height: string
}

/** Of clicks that follow one another so fast only the last one counts. */
const settling = 500

/**
 * Must be called during a component's setup, because it registers an unmount hook.
 */
export function usePicker(props: PickerProps, clock: Clock = systemClock) {
  const searchKeyword = ref('')
  const selectedIndex = ref(0)
  // Replaced as a whole, never changed in place, which is all that a `shallowRef` notices. Read
  // only while there is a keyword.
  const found = shallowRef<ListedApp[]>([])
  const pending = ref('')

  const isNavigation = props.sceneType === AppEditorScene.NAV_EDIT

  /** The tenant's own entries stand in the navigation already. */
  const isOffered = ({ serviceCode }: ListedApp) =>
    !isNavigation || !useTenantStore().navMenu.tenantMenuList.some(entry => entry.serviceCode === serviceCode)

  // Keeps the order of the category, not that of the list: with "ba" chosen, category "abcd" gives
  // a and b to remove, then c and d to add.
  const rows = computed((): PickerRow[] => {
    const listed = searchKeyword.value ? found.value : (props.superTabsArr?.[selectedIndex.value]?.sub ?? [])
    const chosen = new Set(props.commonAppArr?.map(({ serviceCode }) => serviceCode))
    return filterUnsupportedApps(listed)
      .filter(isOffered)
      .map(app => ({
        ...app,
        name: app.name || app.serviceName,
        isRemoveStatus: !chosen.has(app.serviceCode),
      }))
  })

  const searching = newestRequest()

  async function search(text: string) {
    const keyword = text.trim()
    searchKeyword.value = keyword
    // Begun before the check for an empty keyword, so that clearing the field also outdates a
    // search that is still on its way.
    const isWanted = searching.begin()
    if (!keyword) return
    const stored = await findStoredApps(keyword)
    if (!isWanted()) return
    const codes = new Set(stored.map(({ serviceCode }) => serviceCode))
    // an administrator also chooses from applications that he may not use himself
    const others = allOf(props.superTabsArr ?? []).filter(
      app => !codes.has(app.serviceCode) && isNamed(app, keyword),
    )
    // Stored ones come first, and win where both sources have the same code.
    found.value = [...stored, ...others]
  }

  function choose(index: number) {
    // Runs up to its return at once, so the keyword is already empty when the index changes.
    void search('')
    selectedIndex.value = index
  }

  function changeList(row: PickerRow) {
    const list = props.commonAppArr ?? []
    if (!row.isRemoveStatus) {
      const at = list.findIndex(({ serviceCode }) => serviceCode === row.serviceCode)
      // Without the check, an index of -1 would make `splice` take out the last entry.
      if (at >= 0) list.splice(at, 1)
      return
    }
    const num = appLimits.navigationApps
    // Checked before adding: with a limit of 12, the twelfth still goes in and the thirteenth is
    // refused.
    if (isNavigation && list.length >= num) {
      const message = lang('您添加至导航栏的应用个数已达到上限<%=num%>个', { num })
      return void Toast({ message, type: 'warn', position: 'top' })
    }
    const { isRemoveStatus: _, ...app } = row
    list.push(app)
  }

  /** Just under the dialog's head. */
  const tell = (message: string, type: 'success' | 'fail') =>
    void Toast({ message, type, topValue: `calc(50% - ${props.height} / 2 + 69px)` })

  async function ask({ serviceCode, name, isRemoveStatus }: PickerRow) {
    const type = isRemoveStatus ? 'add' : 'remove'
    const failure = await changeCommonApps(serviceCode, type)
    if (!failure) updateLocalApp({ serviceCode, isCommon: isRemoveStatus ? 1 : 0, name })
    // Sent after a failure too, whereas the local copy and the usage report change only on
    // success.
    $eventbus.$emit('refreshCommonAppData')
    if (failure) return tell(failure.response.message, 'fail')
    tell(lang(isRemoveStatus ? '添加成功' : '移除成功'), 'success')
    reportUsage({ dtxt: `common_app_${type}` })
  }

  const [changeAtService, , asked] = oneAtATime(ask, ({ serviceCode }) => serviceCode)
  const isBusy = ({ serviceCode }: PickerRow) => pending.value === serviceCode || asked.has(serviceCode)

  // Does nothing at first, so it can be called before any click has been made.
  let cancel = () => {}

  function toggle(row: PickerRow) {
    // Returns before `cancel()`, so a click on a row whose request is running leaves another row's
    // waiting click alone.
    if (asked.has(row.serviceCode)) return
    cancel()
    pending.value = row.serviceCode
    // A click on c at 0 ms and one on d at 300 ms change only d, at 800 ms. `row` keeps the
    // direction that the button showed when it was clicked.
    cancel = clock.after(settling, () => {
      pending.value = ''
      if (props.sceneType) changeList(row)
      else void changeAtService(row)
    })
  }

  onBeforeUnmount(() => {
    // A click that has not settled is dropped with the dialog; a request already sent goes on.
    cancel()
    searching.drop()
  })

  return { searchKeyword, selectedIndex, rows, isBusy, search, choose, toggle }
}
