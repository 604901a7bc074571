import type { Component } from 'vue'
import { own } from '#common/json'

/** Every card of the client. Its code comes when it is first drawn. */
const modules = import.meta.glob<{ default: Component }>(['./**/*.vue', '!./parts/**', '!./CardWrapper.vue'])

/** A card is a file, or a folder with an `index`. */
export const findCard = (path: string): (() => Promise<{ default: Component }>) | undefined =>
  own(modules, `./${path}.vue`) ?? own(modules, `./${path}/index.vue`)
