import 'virtual:icons.css'
import symbols from 'virtual:icon-sprite'

const spriteId = 'icon-sprite'

/** Puts the symbols into the page, once. */
export function mountIconSprite() {
  if (document.getElementById(spriteId)) return
  const sprite = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  sprite.id = spriteId
  sprite.setAttribute('aria-hidden', 'true')
  sprite.style.display = 'none'
  sprite.innerHTML = symbols
  document.body.prepend(sprite)
}
