import { type Routes, open } from '../../http/routes'
import { signedSpeechUrl } from '../../speech/signature'

/** Pages of the assistant hold no key of the speech service. */
export const speechRoutes: Routes = {
  'GET /apiregister/xunfei/getVoiceDictToken': open(call => ({
    data: { url: signedSpeechUrl(call.backend.url, call.text('path')) },
  })),
}
