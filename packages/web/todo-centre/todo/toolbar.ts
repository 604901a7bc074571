import { lang } from '#common/language'
import type { MenuListEntry } from '../centre/menu/MenuList.vue'
import type { MenuEntry } from '../centre/types'
import { DoneSortField, TodoSortOrder } from './menuActions'

/** The buttons beside the categories. A click on one with `stop` leaves open menus open. */
export const TodoToolbarButtons = {
  BTN_FILTER: { name: '筛选', icon: 'icon-filter-normal', id: 'todoFilter', code: 1, stop: true },
  BTN_MULTI: { name: '批量', icon: 'icon-todo-multi', id: 'todoMulti', code: 3, stop: false },
  BTN_MORE: { name: '更多', icon: 'icon-more', id: 'todoSort', code: 2, stop: false },
} as const

const ignoreAll = (): MenuListEntry => ({ name: lang('全部忽略'), icon: 'icon-todo-ignore', id: 'ignoreAll' })
const editCategories = (): MenuListEntry => ({
  name: lang('分类编辑'),
  icon: 'icon-todo-sort',
  id: 'categoryEdit',
})
/** Opens a menu of its own beside the one that it stands in. */
const sort = (): MenuListEntry => ({
  name: lang('排序'),
  icon: 'icon-time-sort',
  id: 'sortByTime',
  clickHidden: false,
  class: 'fileStopPropagation',
})

const { TODO_ASC, TODO_DESC } = TodoSortOrder
const { DONE_CREAT_TIME, DONE_FINISH_TIME } = DoneSortField

/** What stands behind 更多, and the orders that 排序 offers there. */
export const TodoMoreMenus = {
  /** Only what is still to do can be ignored, and not by everybody. */
  todoMoreList: (status: number, showIgnore: boolean): MenuListEntry[] => [
    ...(status === 0 && showIgnore ? [ignoreAll()] : []),
    editCategories(),
    sort(),
  ],
  sortByTimeList: (): MenuEntry[] => [
    { name: lang('最新接收优先'), id: TODO_DESC, selected: true },
    { name: lang('最早接收优先'), id: TODO_ASC },
  ],
  doneSortByTimeList: (): MenuEntry[] => [
    { name: lang('最新处理优先'), id: DONE_FINISH_TIME },
    { name: lang('最新接收优先'), id: DONE_CREAT_TIME, selected: true },
  ],
}
