import { Refusal } from '../http/reply'
import { type Routes, bare, open } from '../http/routes'
import { robotCardRoutes } from './assistant/robotCards/routes'
import { speechRoutes } from './assistant/speech'
import { talkRoutes } from './assistant/talk'

const routes: Routes = {
  /** Streams are asked for without the session's cookie: the token that stands beside the request says who asks. */
  'POST /stream/:id': open(call => {
    const { robotAnswers, sessions } = call.backend
    const token = call.received.headers.vlt_access_token
    const session = typeof token === 'string' ? sessions.find(token) : undefined
    if (!session) throw new Refusal(401, '登录已过期，请重新登录', undefined, 401)
    return robotAnswers.stream(call.params.id ?? '', session.member)
  }),
  'POST /apiregister/robot/chatClose': call => {
    call.backend.robotAnswers.stop(call.text('closeChatId'), call.member)
    return { status: 1 }
  },
}

/** What the company's robots say while they answer. */
export const robots = bare('/ombra-aip-vpa', routes, talkRoutes, speechRoutes, robotCardRoutes)
