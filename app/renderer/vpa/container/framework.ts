import * as Vue from 'vue'
import { registerModule } from '../cards/remote/loadCode'

/**
 * Cards are drawn by the page's own framework: one that they bring along would not follow the page. Scripts find it as
 * a global, modules import it by its name.
 */
export function offerFramework(): void {
  Object.assign(globalThis, { Vue })
  registerModule('vue', Vue)
  const code = `export const { ${Object.keys(Vue).join(', ')} } = globalThis.Vue`
  const vue = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))
  const map = document.createElement('script')
  map.type = 'importmap'
  map.textContent = JSON.stringify({ imports: { vue } })
  document.head.append(map)
}
