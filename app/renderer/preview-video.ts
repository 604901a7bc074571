import VideoPlayer from '#web/preview-video/VideoPlayer.vue'
import { startSatellite } from './satellite'

void startSatellite(VideoPlayer)
