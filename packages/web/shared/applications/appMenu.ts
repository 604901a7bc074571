import { AppEditorScene, appLimits } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { reportUsage } from '#common/shell'
import { recordPersonalUse } from '#http/callbacks/applications'
import { type IconName, Toast, useTenantStore } from '#web/base'
import { type ListChange, changeCommonApps, changeNavigationApps } from './listChanges'
import { updateLocalApp } from './storedApps'

type MenuCode = 'addNavigation' | 'removeNav' | 'addCommon' | 'removeCommon'

export interface AppMenuEntry {
  name: string
  icon: IconName
  code: MenuCode
}

const entries: Record<MenuCode, [name: string, icon: IconName]> = {
  addNavigation: ['添加至导航栏', 'icon-nav-add'],
  removeNav: ['从导航栏移除', 'icon-nav-remove'],
  addCommon: ['添加至常用', 'icon-Add'],
  removeCommon: ['从常用移除', 'icon-remove'],
}

const isIn = (list: { serviceCode: string }[], key: string) =>
  list.some(({ serviceCode }) => String(serviceCode) === String(key))

/** What can be done with an application besides opening it. */
export function buildAppMenu(isCommon: boolean, serviceCode: string): AppMenuEntry[] {
  const inNavigation = isIn(useTenantStore().navMenu.personalMenuList, serviceCode)
  const codes: MenuCode[] = [
    inNavigation ? 'removeNav' : 'addNavigation',
    isCommon ? 'removeCommon' : 'addCommon',
  ]
  return codes.map(code => ({ code, name: lang(entries[code][0]), icon: entries[code][1] }))
}

const tell = (message: string, type: 'success' | 'warn' | 'fail') =>
  void Toast({ message, type, position: 'top' })

interface Application {
  id?: string
  serviceCode?: string
  name?: string
}
const keyOf = ({ serviceCode, id }: Application) => serviceCode || id || ''

async function changeCommon(item: Application, type: ListChange) {
  const serviceCode = keyOf(item)
  const failure = await changeCommonApps(serviceCode, type)
  if (failure) return tell(failure.response.message, 'fail')
  $eventbus.$emit('refreshCommonAppData')
  tell(lang(type === 'add' ? '添加成功' : '移除成功'), 'success')
  reportUsage({ dtxt: `appCenter_${type}Common` })
  updateLocalApp({ serviceCode, isCommon: type === 'add' ? 1 : 0, name: item.name })
}

function tellLimit() {
  const num = appLimits.navigationApps
  const edit = () =>
    pageActions.openApplicationEditor({
      title: lang('编辑导航栏'),
      commonAppArr: useTenantStore().navMenu.personalMenuList,
      sceneType: AppEditorScene.NAV_EDIT,
    })
  Toast({
    message: lang('您添加至导航栏的应用个数已达到上限<%=num%>个', { num }),
    type: 'warn',
    position: 'top',
    isGoCheck: true,
    meta: { title: lang('前往编辑导航栏') },
    onGoCheck: () => void edit().catch(() => {}),
  })
}

async function changeNavigation(item: Application, type: ListChange) {
  const tenant = useTenantStore()
  const { tenantMenuList, personalMenuList } = tenant.navMenu
  if (type === 'add') {
    if (isIn([...tenantMenuList, ...personalMenuList], item.id || keyOf(item)))
      return tell(lang('该应用已被添加至导航栏'), 'warn')
    if (personalMenuList.length >= appLimits.navigationApps) return tellLimit()
  }
  const failure = await changeNavigationApps(keyOf(item), type)
  if (failure) return tell(failure.response.message, 'fail')
  void tenant.redirectNavRoute()
  tell(lang(type === 'add' ? '添加成功' : '移除成功'), 'success')
  reportUsage({ dtxt: `appCenter_${type}Navigation` })
}

const actions: Record<MenuCode, (item: Application) => Promise<void>> = {
  addNavigation: item => changeNavigation(item, 'add'),
  removeNav: item => changeNavigation(item, 'remove'),
  addCommon: item => changeCommon(item, 'add'),
  removeCommon: item => changeCommon(item, 'remove'),
}

export async function handleAppMenuAction({ code, item }: { code: string; item: Application }) {
  if (Object.hasOwn(actions, code)) await actions[code as MenuCode](item)
}

interface Use {
  token?: string
  serviceCode: string
  success: () => void
}

/** An application that was new to the user is so no longer. */
export function markAppUsed({ token, serviceCode, success }: Use) {
  void recordPersonalUse({ token, serviceCode, success: () => success() })
}
