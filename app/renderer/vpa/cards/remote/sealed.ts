import type { Component } from 'vue'

/** A card is given all that its answer says. What it does not ask for must not end up as markup of its own. */
export const sealed = (card: Component): Component =>
  typeof card === 'function' ? Object.assign(card, { inheritAttrs: false }) : { ...card, inheritAttrs: false }
