import { type RouteRecordRaw } from 'vue-router'
import { contactsPlace } from '#web/contacts/pages/place'
import { firstPage } from './firstPage'
import MainView from './frame/MainView.vue'
import { page } from './pages'

/** Left for another page, these stay as they are: what they host would have to load anew. */
const alive = (path: string, name: Parameters<typeof page>[0]): RouteRecordRaw => ({
  path,
  name,
  component: page(name),
  meta: { alwaysAlive: true },
})

const contactGroups = (kind: 'team' | 'project' | 'group'): RouteRecordRaw => ({
  path: kind,
  component: page('GroupPane'),
  redirect: `/main/contacts/${kind}/list`,
  children: [
    { path: 'list', component: page('GroupList') },
    { path: `member/:${kind}Id`, component: page('GroupMembers') },
  ],
})

const contacts: RouteRecordRaw[] = [
  { path: 'daily', component: page('RecentContacts') },
  { path: 'org/:qzId', component: page('OrgTree') },
  { path: 'outer', component: page('OuterContacts') },
  { path: 'outerEnterprise', component: page('OuterEnterprise') },
  { path: 'otherTenant', component: page('OtherTenant') },
  { path: 'specialFocus', component: page('SpecialFocus') },
  { path: 'friend', component: page('Friends') },
  { path: 'friendRecv', component: page('FriendRequests') },
  contactGroups('team'),
  contactGroups('project'),
  contactGroups('group'),
]

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/login' },
  { path: '/login', name: 'Login', component: page('Login', true) },
  {
    path: '/main',
    component: MainView,
    redirect: firstPage,
    children: [
      { path: 'im/:id/:type/:status', name: 'IM', component: page('IM') },
      alive('aiAgent/:id?', 'AiAgent'),
      alive('application', 'Application'),
      alive('library', 'Library'),
      alive('webSide', 'WebSide'),
      alive('schedule', 'ScheduleDetail'),
      alive('custom', 'CustomTask'),
      alive('workCircle', 'WorkCircleDetail'),
      alive('commonNav/:serviceCode?', 'CommonNav'),
      { path: 'cloudSync', name: 'SyncFile', component: page('SyncFile') },
      {
        path: 'collection',
        name: 'collection',
        component: page('Collection'),
        redirect: '/main/collection/all',
        children: [{ path: 'all', name: 'collectionAll', component: page('CollectionAll') }],
      },
      {
        path: 'contacts',
        component: page('Contacts'),
        redirect: contactsPlace,
        children: contacts,
      },
    ],
  },
]
