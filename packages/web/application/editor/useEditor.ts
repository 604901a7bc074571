/*
 * Runs one editing session, from loading a list through its changes to saving or dropping it.
 * `loaded` keeps the list as it came, `apps` is the copy being edited, and `cards` is built from
 * `apps` for the grid. Comparing the first two tells whether the user has changed something, which
 * decides about refreshes and questions. A save merges the applications hidden on this computer
 * back in and sends the complete order. Saving and dropping share one lock and need the state
 * `ready`.
 */
import { onBeforeUnmount, ref, shallowRef } from 'vue'
import type { AppEditorOptions } from '#common/actions/application'
import { AppEditorScene } from '#common/constants'
import { copyOf } from '#common/json'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { storage, storageKeyStarts } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { cancelTenantApply } from '#http/callbacks/applications'
import { Toast, confirm, oneAtATime, useBusEvents } from '#web/base'
import type { ListedApp, ListedCategory } from '#web/shared/applications/appCache'
import { filterUnsupportedApps } from '#web/shared/applications/appList'
import AddCommonCard from '../picker/AddCommonCard.vue'
import AppManage from './AppManage.vue'
import { type CardRecord, cardsOf } from './cards'
import { listOf, scenes } from './scenes'

const codesOf = (apps: ListedApp[]) => apps.map(({ serviceCode }) => serviceCode)
export const isNew = ({ newApp }: ListedApp) => Number(newApp) === 1

/** The edited list with those applications at their places that this computer cannot show. */
function withHidden(edited: ListedApp[], loaded: ListedApp[]): ListedApp[] {
  // Membership goes by object identity, so `loaded` has to be the very list whose entries the
  // filter passes on, not a copy.
  const visible = new Set(filterUnsupportedApps(loaded))
  const kept = new Set(codesOf(edited))
  const result = [...edited]
  let place = 0
  for (const app of loaded) {
    // `place` is the position in the result up to which `loaded` has been followed. With a, H, b
    // loaded, H hidden and a removed, the edited list is b: a is skipped, H goes in at 0, b moves
    // `place` to 2, and the result is H, b.
    if (!visible.has(app)) result.splice(place++, 0, app)
    else if (kept.has(app.serviceCode)) place++
  }
  return result
}

/** One list of applications while it is edited. Nothing leaves before the user saves it, and then as a whole. */
export function useEditor({ sceneType, commonAppArr, tabsArr }: AppEditorOptions, close: () => void) {
  const scene = scenes[sceneType]
  const isTenant = sceneType === AppEditorScene.TENANT_SET

  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  /** The picker changes it in its place. */
  const apps = ref<ListedApp[]>([])
  const cards = shallowRef<CardRecord[]>([])
  let loaded: ListedApp[] = []
  let categories = (tabsArr ?? []) as ListedCategory[]

  // Compares codes in their order, so a moved card counts as a change, and moving it back undoes
  // that.
  const isChanged = () => codesOf(apps.value).join() !== codesOf(filterUnsupportedApps(loaded)).join()

  function showCards() {
    const faces = { manage: AppManage, add: AddCommonCard }
    cards.value = cardsOf(apps.value, faces, { tabsArr: categories, sceneType })
  }

  function begin(list: ListedApp[]) {
    loaded = list
    // The picker and the removals change `apps` in place; without a copy they would alter `loaded`
    // too and no change would be noticed.
    apps.value = copyOf(filterUnsupportedApps(list))
    showCards()
  }

  const loading = newestRequest()

  async function load() {
    const isWanted = loading.begin()
    state.value = 'loading'
    const found = await scene.load()
    // A later load or refresh has taken over, or the editor is gone, so this answer must not touch
    // the state.
    if (!isWanted()) return
    state.value = found ? 'ready' : 'failed'
    if (!found) return
    // Has to come before `begin`, which hands the categories to the card that adds others.
    categories = found.categories
    begin(found.apps)
  }

  /** Somebody has changed the list elsewhere. What the user has done here since stays. */
  async function refresh() {
    if (sceneType !== AppEditorScene.ACCOUNT_SET || state.value !== 'ready' || isChanged()) return
    const isWanted = loading.begin()
    const found = await scene.load()
    // Asked a second time because the user may have changed something while the request was under
    // way. A failed refresh leaves the list as it is.
    if (found && isWanted() && !isChanged()) begin(found.apps)
  }

  /** The service is asked to keep or to drop the list, and neither before that is there. */
  const [alone, isBusy] = oneAtATime(
    async (work: () => Promise<void>) => void (state.value === 'ready' && (await work())),
  )

  const save = () =>
    alone(async () => {
      // Only the codes are sent, with the hidden applications included; leaving them out would
      // remove them from the saved list.
      const order = withHidden(apps.value, loaded).map(({ serviceCode }) => ({ serviceCode }))
      const reply = await scene.save(order)
      if (!isError(reply)) {
        scene.saved()
        Toast({ message: lang('保存成功'), type: 'success', position: 'top' })
        return close()
      }
      const isNavigation = sceneType === AppEditorScene.NAV_EDIT
      const message = isNavigation ? reply.response.message : lang('保存失败，请稍后重试！')
      Toast({ message, type: isNavigation ? 'fail' : 'warn', position: 'top' })
    })

  const discard = () =>
    alone(async () => {
      const reply = await cancelTenantApply({ token: vuexBridge.getLogonUser()?.token })
      if (isError(reply))
        return void Toast({ message: reply.response.message, type: 'fail', position: 'top' })
      $eventbus.$emit('refreshRedPointStatus')
      close()
    })

  /** The company's list is not dropped without a question. */
  function cancel() {
    if (isBusy.value) return
    if (!isTenant || state.value !== 'ready') return close()
    const key = `${storageKeyStarts.noMoreTip}${vuexBridge.getLogonUser()?.member_id}`
    // Once the user has silenced the question, a changed list falls through to the line below and
    // is dropped unasked.
    if (isChanged() && !storage.get(key)) {
      return void confirm({
        message: lang(
          '检测到当前配置已发生变更，退出当前操作，将不会保存现有配置。后续若需要添加相关应用请手动添加',
        ),
        isShowNoMoreTip: true,
        success(isNoMore) {
          if (isNoMore) storage.set(key, 'true')
          void discard()
        },
      })
    }
    // Changes come before new applications: whoever has edited the list is not asked about saving
    // the new ones.
    if (isChanged() || !apps.value.some(isNew)) return void discard()
    confirm({
      message: lang('检测到您所在租户的常用应用中有新增应用，请确认是否将新增应用保存到常用应用配置中'),
      btnOkText: lang('保存'),
      btnCancelText: lang('不保存'),
      success: () => void save(),
      // by its button alone: who closes the question goes on here
      error: cause => cause === 3 && void discard(),
    })
  }

  useBusEvents({
    refreshCommonAppData: refresh,
    updateTenantCommonArr(list: unknown[]) {
      apps.value = list as ListedApp[]
      // The cards are records of their own and do not follow `apps`, so they have to be built
      // again.
      showCards()
    },
    removeCommonAppUpdateLocalArr(index: number) {
      // The index counts from 0 in the current order of `apps`, not in the order that was loaded.
      apps.value.splice(index, 1)
      showCards()
    },
    /** What is edited here belongs to the space that was left. */
    onSpaceChanged: close,
  })
  onBeforeUnmount(loading.drop)
  // Shows the caller's list at once while the state stays `loading`, so it cannot be saved before
  // the service's own list replaces it.
  if (commonAppArr) begin(listOf(commonAppArr))
  void load()

  return {
    state,
    isBusy,
    apps,
    cards,
    load,
    // Slots count from 1. With a, b, c, `move(1, 3)` takes a out at index 0 and puts it in at
    // index 2, which gives b, c, a. The slots kept in `cards` are not changed here.
    move(from: number, to: number) {
      const [app] = apps.value.splice(from - 1, 1)
      if (app) apps.value.splice(to - 1, 0, app)
    },
    save,
    cancel,
  }
}
