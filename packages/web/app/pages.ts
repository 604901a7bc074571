/*
 * Maps screen names to the components that the routes show. ImView is imported outright, so it is
 * there as soon as this module is; the others are functions that import their component when
 * called. The contacts screens all come out of one module, through a helper that picks an export
 * by name.
 */
import type { Component } from 'vue'
import type * as contactsPages from '#web/contacts/pages/index'
import ImView from './messages/ImView.vue'

/**
 * Returns a loader and imports nothing yet. The type-only import above leaves no trace at run
 * time, so checking the name against the exports does not pull the module in.
 */
const contacts = (name: keyof typeof contactsPages) => async () =>
  (await import('#web/contacts/pages/index'))[name]

/** The screens behind the routes. The conversations come with the frame; every other is loaded when it is first shown. */
export const screens = {
  Login: () => import('#web/login/LoginView.vue'),
  IM: ImView,
  Application: () => import('#web/application/ApplicationView.vue'),
  AiAgent: () => import('#web/conversations/agents/AiAgent.vue'),
  Collection: () => import('#web/collection/CollectionView.vue'),
  CollectionAll: () => import('#web/collection/CollectionList.vue'),
  Contacts: contacts('Contacts'),
  RecentContacts: contacts('RecentContacts'),
  OrgTree: contacts('OrgTree'),
  OuterContacts: contacts('OuterContacts'),
  OuterEnterprise: contacts('OuterEnterprise'),
  OtherTenant: contacts('OtherTenant'),
  SpecialFocus: contacts('SpecialFocus'),
  Friends: contacts('Friends'),
  FriendRequests: contacts('FriendRequests'),
  GroupPane: contacts('GroupPane'),
  GroupList: contacts('GroupList'),
  GroupMembers: contacts('GroupMembers'),
  Library: () => import('#web/files/library/LibraryView.vue'),
  CommonNav: () => import('#web/web-apps/pages/CommonNav.vue'),
  CustomTask: () => import('#web/web-apps/pages/CustomTask.vue'),
  SyncFile: () => import('#web/files/sync/screen/SyncFile.vue'),
  ScheduleDetail: () => import('#web/schedule/ScheduleView.vue'),
  WebSide: () => import('#web/web-apps/pages/WebSide.vue'),
  WorkCircleDetail: () => import('#web/web-apps/pages/WorkCircleDetail.vue'),
} satisfies Record<string, Component>
