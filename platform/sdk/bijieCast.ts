/**
 * Stands in for the plug-in that casts to a receiver in the same network, with the calls that the client makes. The
 * receiver is a page of the local service; neither sound nor picture gets there.
 */
type Tell = (code: number) => void

const service = process.env.KORVANE_STAND_INS ?? ''
const refused = -14
const unreachable = -18

let session = ''
/** The client shows the page, and takes it away without one. */
const showPage = (page: string | null) => void process.send?.({ page })
const nothing = () => {}

export const setLoglevel = nothing
export const initCastCode = nothing
export const initBJSdk = nothing
export const detectSessionHeartBeatLost = nothing
export const detectSessionHeartbeatRecovered = nothing
export const enableWeakNetwork = nothing
export const selectAudioDevice = nothing

export async function startBJCastSession(
  ip: string,
  _port: number,
  _pin: string,
  _type: number,
  _maxResolution: number,
  id: string,
  _name: string,
  ended: Tell,
  started: Tell,
): Promise<void> {
  session = id
  const page = new URL(`/cast-receivers/${encodeURIComponent(ip)}`, service).href
  const code = await fetch(page).then(
    reply => (reply.ok ? 0 : refused),
    () => unreachable,
  )
  if (session !== id) return
  if (code !== 0) return ended(code)
  showPage(page)
  started(0)
}

export function stopBJCastSession(): void {
  if (session) showPage(null)
  session = ''
}
export const destroyControlManager = stopBJCastSession
