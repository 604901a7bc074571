/**
 * Stacking numbers from back to front. Overlay and web dialogs of the features count upwards from 10000, the
 * control library's pop-ups from `controls`.
 */
export const layers = {
  /** Cards that come by themselves and wait. */
  card: 9998,
  dialog: 9999,
  controls: 20000,
  confirm: 30000,
  menu: 31000,
  /** A release that must be installed. What comes of installing it lies before it. */
  update: 31500,
  wait: 32000,
  toast: 33000,
} as const
