/*
 * Maps HTTP requests under `/control` onto the methods of one `Control` object, so tools outside
 * the process work on the same rules and records as callers inside it. Routes pick their arguments
 * from the call, convert them and hand over. Optional texts that are empty become undefined, which
 * lets the defaults in `Control` apply. Some methods are passed to `open` bare; that works because
 * they are arrow functions held in fields and keep their `this`.
 */
import type { MemberOptions } from '../account/people'
import { type Call, isFields } from '../http/call'
import { badRequest, json } from '../http/reply'
import { type Segment, open } from '../http/routes'
import type { NewRelease } from '../releases/releases'
import type { NewNotice } from '../work/notices'
import type { NewWorkItem } from '../work/workItems'
import type { Control, ControlMessage, ControlPush, Rule } from './control'

/**
 * Reads a required number, from the body first, then the query. `text` gives '' for a missing
 * value, and `Number('')` would be 0, so the empty text is turned into NaN and refused. A given 0
 * arrives as the text "0", which is truthy, and passes: `keep` may be 0.
 */
function numberOf(call: Call, name: string): number {
  const value = Number(call.text(name) || Number.NaN)
  if (Number.isNaN(value)) throw badRequest(`${name} must be a number`)
  return value
}

/** The same operations over HTTP, for tools and for stories that run beside the service. */
export const controlSegment = (control: Control): Segment => ({
  prefix: '/control',
  guard: () => {},
  // Operations that return nothing answer with an empty record, so the client still gets JSON to
  // parse. `GET /second-factor` does the same when no sign-in is pending.
  answer: data => json(data ?? {}),
  // The status goes out as the HTTP status; the body carries only code and message.
  refuse: ({ code, message, status }) => json({ code, message }, status),
  routes: {
    'GET /requests': open(control.requests),
    'GET /uploaded-logs': open(control.uploadedLogs),
    'DELETE /requests': open(control.forgetRequests),
    'POST /rules': open(call => {
      // Checked on `content` because `fields` would turn a list, a bare text or an empty body into
      // `{}`. A rule without method and path matches every request, so such a mistake would
      // quietly use itself up on the next one.
      if (!isFields(call.content)) throw badRequest('a rule is a record')
      control.addRule(call.content as Rule)
    }),
    'DELETE /rules': open(control.clearRules),
    'GET /codes': open(control.codes),
    'GET /library': open(call => control.library(call.text('name') || undefined)),
    'DELETE /library': open(call =>
      control.removeFromLibrary(call.text('title'), call.text('name') || undefined),
    ),
    'POST /qr': open(call => control.confirmQr(numberOf(call, 'member'), call.text('code') || undefined)),
    'GET /second-factor': open(control.secondFactor),
    'POST /face': open(control.passFace),
    'POST /link': open(call => ({ token: control.linkToken(numberOf(call, 'member')) })),
    'POST /member': open(call => control.changeMember(numberOf(call, 'id'), call.fields as MemberOptions)),
    'POST /tokens': open(call => control.tokens(numberOf(call, 'member'))),
    'GET /frames': open(call => control.frames(call.query.member)),
    'POST /send': open(call => control.send(call.text('member'), numberOf(call, 'opcode'), call.fields.body)),
    'POST /push': open(call => control.push(call.fields as unknown as ControlPush)),
    'POST /drop': open(call => control.drop(call.text('member'), { silent: call.fields.silent === true })),
    'POST /kick': open(call => control.kick(call.text('member'), numberOf(call, 'code'))),
    'POST /delay': open(call => control.delay(call.text('member'), numberOf(call, 'milliseconds'))),
    'POST /message': open(call => control.message(call.fields as ControlMessage)),
    'POST /work-item': open(call => control.workItem(call.fields as unknown as NewWorkItem)),
    'POST /notice': open(call => control.notice(call.fields as unknown as NewNotice)),
    'POST /release': open(call => control.publish(call.fields as unknown as NewRelease)),
    'POST /group': open(call =>
      control.createGroup({
        name: call.text('name'),
        owner: numberOf(call, 'owner'),
        members: call.texts('members').map(Number),
      }),
    ),
    'POST /forget': open(call =>
      control.forget(call.text('conversation'), numberOf(call, 'keep'), call.text('member') || undefined),
    ),
    'POST /expire': open(call => control.expire(numberOf(call, 'member'))),
  },
})
