import { type MemberOptions } from '../account/people'
import { type Call, isFields } from '../http/call'
import { Refusal, json } from '../http/reply'
import { type Segment, open } from '../http/routes'
import { type Control, type Rule } from './control'

function numberOf(call: Call, name: string): number {
  const value = Number(call.text(name) || Number.NaN)
  if (Number.isNaN(value)) throw new Refusal(400, `${name} must be a number`, undefined, 400)
  return value
}

/** The same operations over HTTP, for tools and for stories that run beside the service. */
export const controlSegment = (control: Control): Segment => ({
  prefix: '/control',
  guard: () => {},
  answer: data => json(data ?? {}),
  refuse: ({ code, message, status }) => json({ code, message }, status),
  routes: {
    'GET /requests': open(control.requests),
    'DELETE /requests': open(control.forgetRequests),
    'POST /rules': open(call => {
      if (!isFields(call.content)) throw new Refusal(400, 'a rule is a record', undefined, 400)
      control.addRule(call.content as Rule)
    }),
    'DELETE /rules': open(control.clearRules),
    'GET /codes': open(control.codes),
    'POST /member': open(call => control.changeMember(numberOf(call, 'id'), call.fields as MemberOptions)),
    'POST /tokens': open(call => control.tokens(numberOf(call, 'member'))),
    'POST /expire': open(call => control.expire(numberOf(call, 'member'))),
  },
})
