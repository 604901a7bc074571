import type { RouteRecordRaw } from 'vue-router'
import { contactsPlace } from '#web/contacts/pages/place'
import { firstPage } from './firstPage'
import MainView from './frame/MainView.vue'
import { screens } from './pages'

/** Left for another page, these stay as they are: what they host would have to load anew. */
const alive = (path: string, name: keyof typeof screens): RouteRecordRaw => ({
  path,
  name,
  component: screens[name],
  meta: { alwaysAlive: true },
})

const contactGroups = (kind: 'team' | 'project' | 'group'): RouteRecordRaw => ({
  path: kind,
  component: screens.GroupPane,
  redirect: `/main/contacts/${kind}/list`,
  children: [
    { path: 'list', component: screens.GroupList },
    { path: `member/:${kind}Id`, component: screens.GroupMembers },
  ],
})

const contacts: RouteRecordRaw[] = [
  { path: 'daily', component: screens.RecentContacts },
  { path: 'org/:qzId', component: screens.OrgTree },
  { path: 'outer', component: screens.OuterContacts },
  { path: 'outerEnterprise', component: screens.OuterEnterprise },
  { path: 'otherTenant', component: screens.OtherTenant },
  { path: 'specialFocus', component: screens.SpecialFocus },
  { path: 'friend', component: screens.Friends },
  { path: 'friendRecv', component: screens.FriendRequests },
  contactGroups('team'),
  contactGroups('project'),
  contactGroups('group'),
]

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/login' },
  { path: '/login', name: 'Login', component: screens.Login },
  {
    path: '/main',
    component: MainView,
    redirect: firstPage,
    children: [
      { path: 'im/:id/:type/:status', name: 'IM', component: screens.IM },
      alive('aiAgent/:id?', 'AiAgent'),
      alive('application', 'Application'),
      alive('library', 'Library'),
      alive('webSide', 'WebSide'),
      alive('schedule', 'ScheduleDetail'),
      alive('custom', 'CustomTask'),
      alive('workCircle', 'WorkCircleDetail'),
      alive('commonNav/:serviceCode?', 'CommonNav'),
      { path: 'cloudSync', name: 'SyncFile', component: screens.SyncFile },
      {
        path: 'collection',
        name: 'collection',
        component: screens.Collection,
        redirect: '/main/collection/all',
        children: [{ path: 'all', name: 'collectionAll', component: screens.CollectionAll }],
      },
      {
        path: 'contacts',
        component: screens.Contacts,
        redirect: contactsPlace,
        children: contacts,
      },
    ],
  },
]
