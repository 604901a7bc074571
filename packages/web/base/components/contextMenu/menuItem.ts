import type { Component } from 'vue'

export interface MenuItemOptions {
  isShowSecondaryMenu?: boolean
  /** Names the secondary menu. */
  type?: string
  pageX?: number
  pageY?: number
  digest?: unknown
}

export interface MenuItem {
  label?: string
  /** An icon class. */
  icon?: string
  type?: 'normal' | 'separator'
  click?: () => void
  mouseleave?: () => void
  options?: MenuItemOptions
}

/** Menus beside the menu, by the `type` of the item's options; their features register them. */
export const secondaryMenus = new Map<string, Component>()
