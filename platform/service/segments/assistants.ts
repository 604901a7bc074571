/*
 * Keeps one assistant record for each member, made with a greeting when it is first needed.
 * Reading the greeting and changing a setting both go through assistantOf, so either request may
 * come first. A change is stored and then pushed to the member.
 */
import type { Call } from '../http/call'
import { type Routes, portal } from '../http/routes'
import { tenantRoutes } from './assistant/visitor'
import { translatorFor } from '../pages/language'
import { readTalk } from '../company/talk/read'

const resourceRoutes: Routes = {
  /** Whether the company has digital assistants. */
  'GET /rest/v1/category/updates': () => ({ update: true }),
}

/** The assistant of every member. */
export const ownAssistant = (call: Call) => ({
  id: 'copilot-daily',
  name: 'Nimbo',
  // as beside its answers
  avatar: `${call.backend.url}/static/accounts/robot.svg`,
})

const greeting = `# 1 09:00
Nimbo: 我是Nimbo，您的工作助手`

/** The assistant greets each member once, and keeps what he sets for it. */
function assistantOf({ backend, member }: Call) {
  // Looking first keeps the text and time of the first greeting on later calls.
  const [known] = backend.records.list(member, 'assistant')
  if (known) return known
  const [line] = readTalk(greeting, backend.now())
  return backend.records.add(member, 'assistant', {
    plainContent: line!.content,
    ctime: line!.ts,
    isTop: false,
    isNoDisturb: false,
  })
}

/** All devices of the member hear of it. */
function changeSetting(call: Call) {
  const { backend, member, fields } = call
  // Takes over just the two known names, and those only as booleans: isTop true with isNoDisturb
  // missing changes isTop alone, and the push carries no more than that.
  const settings = ['isTop', 'isNoDisturb'].filter(name => typeof fields[name] === 'boolean')
  const change = Object.fromEntries(settings.map(name => [name, fields[name]]))
  // assistantOf creates the record if there is none, so there is an id to change.
  backend.records.change(member, 'assistant', assistantOf(call).id, change)
  const { id: sysid } = ownAssistant(call)
  const attributes = { sysid, ytenantId: call.text('tenantId'), contentType: 'SETTING', ...change }
  backend.messenger.push([String(member)], {
    category: 'COPILOT:SETTING',
    from: String(member),
    attributes,
  })
  return {}
}

const craftelRoutes: Routes = {
  'GET /rest/v1/copilot/setting/initial/greeting': call => {
    // The record's own id is dropped and the assistant's goes out as sysid. The greeting is stored
    // untranslated and put into the caller's language on each reading.
    const { id: _id, plainContent, ...settings } = assistantOf(call)
    const { id: sysid, ...assistant } = ownAssistant(call)
    return [{ ...settings, ...assistant, plainContent: translatorFor(call)(plainContent), sysid, seen: true }]
  },
  'POST /rest/v1/copilot/setting': changeSetting,
}

export const resource = portal('/sorrel-ec-resource', resourceRoutes)
/**
 * The package routes share this prefix, which the offers write into their addresses.
 */
export const craftelMobile = portal('/ombra-craftel-mobile', craftelRoutes, tenantRoutes)
