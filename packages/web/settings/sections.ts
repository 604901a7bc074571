/*
 * Keeps the sections of the settings in one fixed list and picks from it those that apply now.
 * Titles, visibility and news are functions, so language, stores and system flags are read at each
 * call and not when the module loads.
 */
import { envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import { productConstants } from '#common/product'
import type { Component } from 'vue'
import { useTenantStore, useUpdaterStore, useUserStore } from '#web/base'
import AboutSection from './sections/AboutSection.vue'
import BasicSection from './sections/BasicSection.vue'
import DigestSection from './sections/DigestSection.vue'
import ShortcutSection from './sections/ShortcutSection.vue'
import StorageSection from './sections/StorageSection.vue'
import WidgetSection from './sections/WidgetSection.vue'

interface Section {
  name: () => string
  content: Component
  isHidden?: () => boolean
  /** Whether something new waits there. */
  hasNews?: () => boolean
}

/** By their places others open the settings at one of them, so hidden ones keep theirs. */
const sections: Section[] = [
  { name: () => lang('基本设置'), content: BasicSection },
  {
    name: () => lang('NimboAI设置'),
    content: DigestSection,
    isHidden: () => !useUserStore().userSetting.aiEnhance,
  },
  {
    name: () => lang('桌面组件'),
    content: WidgetSection,
    // An empty list of templates hides the section on other systems as well.
    isHidden: () => envFlags.linux || !useTenantStore().widgetTemplates.length,
  },
  { name: () => lang('快捷键'), content: ShortcutSection },
  { name: () => lang('存储设置'), content: StorageSection },
  {
    name: () => lang('关于<%=name%>', { name: lang(productConstants.appName) }),
    content: AboutSection,
    hasNews: () => useUpdaterStore().hasNewVersion,
  },
]

/**
 * The index is the place in the full list, taken before hidden sections drop out. Without the
 * second and third, the indexes are 0, 3, 4 and 5.
 */
export const shownSections = () =>
  sections.flatMap(({ name, content, isHidden, hasNews }, index) =>
    isHidden?.() ? [] : [{ index, name: name(), content, hasNews: Boolean(hasNews?.()) }],
  )
