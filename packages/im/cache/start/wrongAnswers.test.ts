/*
 * Runs a member of the cache against a service whose answers mix good records with null entries
 * and values of the wrong type, and checks that the good ones still arrive. The rules are in place
 * before the member signs in, so the start already meets the spoiled answers. Digests, roster and
 * to-do types are then read from the cache, while the groups are asked for through the chat.
 */
import { expect, test, vi } from 'vitest'
import { ask } from '#im/client'
import { startService } from '#service'
import { createCacheMember } from '../testing/cacheMember'

test('whatever is wrong with one record of an answer, the others come', async () => {
  const service = await startService({ conversations: false })
  const domain = service.settings.imDomain
  const person = (id: number) => `${id}.zeq.drumlet@${domain}`
  function conversation(id: number) {
    // The time equals the id, so 2003 counts as later than 2001, which is the order the digests
    // are expected in below.
    const message = { packetId: `m${id}`, sender: person(id), content: '在吗', contentType: 2, ts: id }
    const lastMessage = JSON.stringify(message)
    return { jid: person(id), state: 'exists', sessionVersion: 1, lastContactTime: id, lastMessage }
  }
  const group = { jid: `g9.zeq.drumlet@conference.${domain}`, members: [null, { jid: person(2004) }] }
  const own = '/sysadmin/rest/user/drumlet/zeq/1001'
  const todos = '/ombra-apcom-messagecenter/todocenter/rest'
  const answers = {
    [`${own}/contactsmessage/digests`]: {
      list: [null, { ...conversation(2001), mdPacketIds: 'x' }, conversation(2003)],
    },
    [`${own}/roster/page`]: [null, { jid: person(2004), name: '钱思远', subscription: 'both' }],
    [`${own}/room/items/batch`]: { completed: true, roomItems: [null, group] },
    [`${own}/profile`]: { muteItems: null, stickItems: [person(2003)], groupAssistantItems: 5 },
    [`${todos}/user/todo/types/i18n`]: { result: [null, { typeName: '出差' }] },
    [`${todos}/v2/client/items/1001/digest`]: { todoCount: 3, abstractItem: 'x' },
  }
  for (const [path, body] of Object.entries(answers)) service.control.addRule({ path, body, times: 9 })
  const { cache, chat, signIn, leave } = createCacheMember(service, 1001)
  await signIn()
  const digests = cache.getDigestManager()
  // The data may arrive after the sign-in has resolved, so the checks are repeated until they
  // hold.
  await vi.waitFor(() => {
    expect(digests.getAll()).toMatchObject([
      { id: 'todo_digest', todoCount: 3 },
      { id: '2003' },
      { id: '2001' },
    ])
    // The mark comes from `stickItems`, though `muteItems` and `groupAssistantItems` beside it are
    // no lists.
    expect(digests.get('2003')?.from).toMatchObject({ stick: true })
    expect(cache.getRosterManager().get('2004')).toMatchObject({ name: '钱思远' })
    expect(cache.getTodoTypeManager().getAll()).toContainEqual(expect.objectContaining({ name: '出差' }))
  })
  // Arrays must match in length too, so this also proves that the null group and the null member
  // are gone.
  expect(await ask(chat.getChatGroups, {})).toMatchObject({
    roomItems: [{ id: 'g9', members: [{ id: '2004' }] }],
  })
  leave()
  await service.stop()
})
