import { nextTick } from 'vue'
import { $eventbus } from '#common/eventbus'

let isTold = false

/** Tells the pane that rows have become higher. Those that come together say so once. */
export function contentGrew() {
  if (isTold) return
  isTold = true
  void nextTick(() => {
    isTold = false
    $eventbus.$emit('messageScrollToBtm')
  })
}
