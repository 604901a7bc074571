import { askShell, hearShell } from '#common/shell'
import type { CastEvent, CastTarget } from '#constant/screenCast'

/** The program that casts to receivers in this network runs beside the shell. */
export const bijieCast = {
  /** What it returns ends the hearing. */
  initialize(castCallback: (event: CastEvent) => void): () => void {
    const unhear = hearShell({ 'bjcast-event': castCallback })
    void askShell('bjcast-initialize')
    return unhear
  },
  start: (target: CastTarget) => askShell('bjcast-start', target),
  stop: () => askShell('bjcast-stop'),
  stopAndNotifyWindow: () => askShell('bjcast-stopAndNotify'),
  destroy: () => askShell('bjcast-destroy'),
}
