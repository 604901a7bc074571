/*
 * Maps the name of a tab to the component that lists its conversations or messages. It is loaded
 * by a dynamic import when another tab is wanted; importing it statically would pull these
 * components into the start. An unknown name falls back to the group list.
 */
import type { Component } from 'vue'
import { DigestFilter } from '#common/constants'
import FsChat from './FsChat.vue'
import FsGroupAndChat from './FsGroupAndChat.vue'
import FsPubaccount from './FsPubaccount.vue'
import FsUnread from './FsUnread.vue'
import FsAtMe from './messages/FsAtMe.vue'
import FsFollow from './messages/FsFollow.vue'
import FsLater from './messages/FsLater.vue'
import FsUrgent from './messages/FsUrgent.vue'

const presets = new Map<string, Component>([
  [DigestFilter.AT_ME, FsAtMe],
  [DigestFilter.CHAT, FsChat],
  [DigestFilter.UNREAD, FsUnread],
  [DigestFilter.LATER, FsLater],
  [DigestFilter.FOLLOW, FsFollow],
  [DigestFilter.SUBSCRIPTION, FsPubaccount],
  [DigestFilter.URGENT, FsUrgent],
])

/** The list of a tab; what is no filter of the client's own is a group. */
export const listOf = (tab: string): Component => presets.get(tab) ?? FsGroupAndChat
