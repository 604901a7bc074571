import { type Component } from 'vue'
import { notBuiltPages } from '#constant/notBuilt'
import { notBuiltPage } from '#web/base'
import ImView from '#web/messager/ImView.vue'

type NotBuilt = keyof typeof notBuiltPages

/** The screens behind the routes. The conversations come with the frame; every other is loaded when it is first shown. */
const screens = {
  Login: () => import('#web/login/LoginView.vue'),
  IM: ImView,
  Application: () => import('#web/application/ApplicationView.vue'),
  AiAgent: () => import('#web/messager/agents/AiAgent.vue'),
  Contacts: () => import('#web/contacts/pages/ContactsPage.vue'),
  RecentContacts: () => import('#web/contacts/pages/people/RecentContactList.vue'),
  OrgTree: () => import('#web/contacts/pages/organisation/OrgTree.vue'),
  OuterContacts: () => import('#web/contacts/pages/people/OuterContactList.vue'),
  OuterEnterprise: () => import('#web/contacts/pages/people/EnterpriseContacts.vue'),
  OtherTenant: () => import('#web/contacts/pages/people/OtherTenant.vue'),
  SpecialFocus: () => import('#web/contacts/pages/people/SpecialFollowList.vue'),
  Friends: () => import('#web/contacts/pages/friends/FriendList.vue'),
  FriendRequests: () => import('#web/contacts/pages/friends/FriendRequestList.vue'),
  GroupPane: () => import('#web/contacts/pages/groups/GroupPane.vue'),
  GroupList: () => import('#web/contacts/pages/groups/GroupList.vue'),
  GroupMembers: () => import('#web/contacts/pages/groups/GroupMembers.vue'),
  Library: () => import('#web/files/library/LibraryView.vue'),
  CommonNav: () => import('#web/web-apps/pages/CommonNav.vue'),
  CustomTask: () => import('#web/web-apps/pages/CustomTask.vue'),
  WebSide: () => import('#web/web-apps/pages/WebSide.vue'),
  WorkCircleDetail: () => import('#web/web-apps/pages/WorkCircleDetail.vue'),
} satisfies Record<string, Component> & { [Name in NotBuilt]?: never }

const isNotBuilt = (name: string): name is NotBuilt => Object.hasOwn(notBuiltPages, name)

/** A page has either its screen above or its line in `notBuiltPages`: with neither or both it does not compile. */
export const page = (name: NotBuilt | keyof typeof screens, fillsWindow = false): Component =>
  isNotBuilt(name) ? notBuiltPage(name, fillsWindow) : screens[name]
