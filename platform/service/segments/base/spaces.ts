import { askSecondFactor } from '../../account/secondFactor'
import type { Space } from '../../account/people'
import type { Session } from '../../account/sessions'
import { cookieHosts, serviceDomains } from '../../account/signIn'
import type { Call } from '../../http/call'
import { Refusal, json } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { spokenIn } from '../../pages/language'

const owner = (call: Call) => {
  const member = call.backend.people.get(call.session.member)
  if (!member) throw new Refusal(100010003, '账号不存在')
  return member
}

/** Moves a session to another space of its member. */
export function enterSpace(call: Call, session: Session, id: number) {
  const { backend } = call
  const spaces = backend.people.spacesOf(session.member)
  const space = spaces.find(candidate => candidate.id === id)
  if (!space) throw new Refusal(403, '您不在该空间中')
  const locale = backend.records.languageOf(session.member, call.text('systemLanguage'))
  return {
    deptId: owner(call).department,
    vltAccessTokenVersion: backend.sessions.enterSpace(session, space.id),
    a00info: { defaultLocale: locale },
    hostList: cookieHosts(backend.url),
    mdc: serviceDomains(backend.url, spaces),
    locale,
  }
}

const spaceRecord = (space: Space, index = 0) => ({
  qzId: space.id,
  qzName: space.name,
  name: space.name,
  shortName: space.shortName,
  plovikType: 1,
  qzRoleType: index === 0 ? 1 : 2,
  ytenantId: space.tenant,
})

const sharesSpace = (call: Call, one: string, other: string) => {
  const { people } = call.backend
  const spaces = new Set(people.spacesOf(Number(one)).map(({ id }) => id))
  return people.spacesOf(Number(other)).some(({ id }) => spaces.has(id))
}

export const spaceRoutes: Routes = {
  'GET /tenant/pc/qz/list': call => call.backend.people.spacesOf(call.member).map(spaceRecord),
  'GET /tenant/pc/qz/info': call => {
    const space = call.backend.people.spacesOf(call.member).find(({ id }) => id === Number(call.text('qzId')))
    if (!space) throw new Refusal(403, '您不在该空间中')
    return spaceRecord(space)
  },
  'GET /tenant/pc/qz/info/hasSameTenant': call => ({
    hasSameTenant: sharesSpace(call, call.text('memberId1'), call.text('memberId2')),
  }),
  /** A new language comes with new cookies, as a switch of space does. */
  'POST /user/pc/language': call => {
    const code = call.text('lang') || 'zh_CN'
    const choice = { code, ...(code === 'System' && { spoken: spokenIn(call) }) }
    call.backend.records.replace(call.member, 'language', [choice])
    return enterSpace(call, call.session, call.session.space)
  },
  'GET /tenant/pc/qz/getExternalIdentityList': () => json({ code: 200, data: {} }),
  'GET /tenant/pc/qz/info/switchSpace': call => {
    const { session } = call
    const member = owner(call)
    const target = Number(call.text('qzId'))
    if (member.secondFactor && call.text('doubleCheckFlag') === 'true' && target !== session.space) {
      throw askSecondFactor(call.backend, member, target)
    }
    return enterSpace(call, session, target)
  },
  'POST /multiData/mobile/getMultiData': call =>
    serviceDomains(call.backend.url, call.backend.people.spacesOf(call.session.member)),
}
