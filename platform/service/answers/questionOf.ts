import { tenantOf } from '../company/tenantOf'
import type { Call } from '../http/call'
import type { Question } from './question'

/** What somebody asks by a request of his client. */
export const questionOf = (call: Call, text = ''): Question => ({
  company: call.backend,
  member: call.member,
  tenant: tenantOf(call),
  text,
})
