import type { Component } from 'vue'
import { own } from '#common/json'

/** Every card of the client. Its code comes when it is first drawn. */
const modules = import.meta.glob<{ default: Component }>(['./**/*.vue', '!./parts/**', '!./CardWrapper.vue'])

/** A card is a file, or a folder with an `index`. The service has two more names for those of the ERP system. */
export function findCard(name: string): (() => Promise<{ default: Component }>) | undefined {
  const path = name.replace(/^(@patch\/|~)/, 'patch/').replace(/\/(index)?$/, '')
  return own(modules, `./${path}.vue`) ?? own(modules, `./${path}/index.vue`)
}
