import { pageActions } from '#common/pageActions'
import ScreenCast from '#web/screen-cast/ScreenCast.vue'
import { startSatellite } from './satellite'

const meetings = () => import('#web/meetings/actions')

/** Casting to a room is a meeting of its own kind; this page starts it itself. */
pageActions.startVideoMeeting.ownedBy(async () => (await meetings()).startVideoMeeting)
pageActions.isTencentCastSupported.ownedBy(async () => (await meetings()).isTencentCastSupported)
pageActions.preInitTencentSdk.ownedBy(async () => (await meetings()).preInitTencentSdk)

void startSatellite(ScreenCast, { zoom: { width: 550, height: 350 } })
