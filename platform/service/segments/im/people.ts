/*
 * Answers requests about cards, friends, presence, accounts and the settings of conversations, and
 * passes packets on to online devices. Settings are rows of conversationSetting, made of member,
 * kind and jid: the handlers built by setting write them, and the profile request reads them back.
 * Every such write is followed by a push to the same member.
 */
import { LATER_MESSAGE, TRAMSPARENT_TYPE } from '#im/cache/config/vocabulary'
import { digitalColleague } from '../../company/robots'
import { type Call, isFields, listOfTexts } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { readerOf } from './guard'

/**
 * Tries the id as a group robot, then as a digital colleague, then as a member, and the first
 * match wins. The result is a list of one card or none, so the vcard route can flatten the lists
 * and unknown ids simply drop out.
 */
function card(call: Call, id: string) {
  const { people, messenger, groupRobots, url } = call.backend
  const robot = groupRobots.byUserId(id)
  if (robot) {
    // A logo that starts with a slash is a path on this service and gets its url in front; other
    // values are passed on unchanged.
    const photo = robot.logo.startsWith('/') ? url + robot.logo : robot.logo
    return [{ username: messenger.addresses.node(id), name: robot.name, photo }]
  }
  const colleague = digitalColleague(id)
  if (colleague) {
    return [
      {
        username: messenger.addresses.node(id),
        name: colleague.name,
        photo: '',
        vltUserId: colleague.digitalId,
      },
    ]
  }
  const member = people.get(id)
  if (!member) return []
  return [
    {
      username: messenger.addresses.node(id),
      name: member.name,
      photo: member.photo,
      vltUserId: `u${member.id}`,
      title: member.title,
    },
  ]
}

/**
 * The keys are the values of the kind column, the values are the field names in the profile
 * answer. SettingKind comes from these keys, so a kind added here does not compile until
 * settingPushes names its two categories. Rows of kind 'favorite' have a request of their own and
 * are not listed.
 */
const settingKinds = {
  mute: 'muteItems',
  stick: 'stickItems',
  groupassistant: 'groupAssistantItems',
} as const
type SettingKind = keyof typeof settingKinds

/** What other devices hear when a setting of a conversation is made or taken back. */
const settingPushes: Record<SettingKind, [string, string]> = {
  mute: ['setMute', 'cancelMute'],
  stick: ['setStick', 'cancelStick'],
  groupassistant: ['setIntoGroupAssistant', 'cancelFromGroupAssistant'],
}

function setting(kind: SettingKind, on: boolean) {
  return (call: Call) => {
    const reader = readerOf(call)
    const jid = call.text('bareJID')
    const { messenger, database } = call.backend
    // Both statements take the same three parameters in the same order, so one run serves either.
    // Taking back a setting that is not there deletes nothing and is no error.
    database
      .prepare(
        on
          ? 'INSERT OR IGNORE INTO conversationSetting (member, kind, jid) VALUES (?, ?, ?)'
          : 'DELETE FROM conversationSetting WHERE member = ? AND kind = ? AND jid = ?',
      )
      .run(reader, kind, jid)
    // Sent whether or not a row changed, as the result of run is not looked at.
    messenger.push([reader], {
      category: settingPushes[kind][on ? 0 : 1],
      from: reader,
      attributes: { bareJID: jid },
    })
    return {}
  }
}

/**
 * Categories that onlineDeliverPacket lets a member send to nobody but themselves.
 */
const servicePushes = new Set<string>([...Object.values(TRAMSPARENT_TYPE), ...Object.values(LATER_MESSAGE)])

/**
 * The field holds a list written as JSON. Text that cannot be parsed counts as an empty list, so
 * the presence request then answers with no entries instead of failing.
 */
const idsIn = (text: string): string[] => {
  try {
    return listOfTexts(JSON.parse(text))
  } catch {
    return []
  }
}

export const peopleRoutes: Routes = {
  'POST /:me/vcard/new': call => ({
    list: call.texts('userids').flatMap(id => card(call, call.backend.messenger.addresses.id(id))),
  }),
  'GET /:me/roster/page': call => {
    // A size that is missing, not a number or 0 becomes 500. Pages count from 1: page 3 with size
    // 20 starts at 40 and returns the entries 40 to 59.
    const size = Number(call.text('size')) || 500
    const start = ((Number(call.text('page')) || 1) - 1) * size
    return call.backend.friendships.list(readerOf(call)).slice(start, start + size)
  },
  'GET /:me/favoritedRosters': call => {
    const { database, messenger, people } = call.backend
    // With pluck the rows come back as bare jid strings. A jid that belongs to no known member
    // stays in the list with an empty name.
    const items = database
      .prepare<[string], string>(`SELECT jid FROM conversationSetting WHERE member = ? AND kind = 'favorite'`)
      .pluck()
      .all(readerOf(call))
      .map(jid => ({
        jid,
        name: people.get(messenger.addresses.id(jid))?.name ?? '',
        subscription: 'favorite',
      }))
    return { items }
  },
  'POST /:me/presence/detail': call =>
    idsIn(call.text('username')).map(userid => ({
      userid,
      presence: [{ available: call.backend.messenger.hub.isOnline(userid) ? 1 : 0 }],
    })),

  'GET /:me/profile': call => {
    const reader = readerOf(call)
    const select = call.backend.database
      .prepare<[string, string], string>('SELECT jid FROM conversationSetting WHERE member = ? AND kind = ?')
      .pluck()
    // Each kind becomes one field, and a kind without rows gives an empty list, not a missing
    // field. With one muted jid 'a' and nothing else, muteItems is ['a'] and the other two are [].
    return {
      ...Object.fromEntries(
        Object.entries(settingKinds).map(([kind, name]) => [name, select.all(reader, kind)]),
      ),
      userId: call.backend.messenger.addresses.user(reader),
      profile: {},
    }
  },
  'POST /:me/profile/mute': setting('mute', true),
  'POST /:me/profile/stick': setting('stick', true),
  'POST /:me/profile/groupassistant': setting('groupassistant', true),
  'POST /:me/profile/remove/mute': setting('mute', false),
  'POST /:me/profile/remove/stick': setting('stick', false),
  'POST /:me/profile/remove/groupassistant': setting('groupassistant', false),

  'POST /pubaccount/:me/items/new': call => {
    const { accounts, messenger } = call.backend
    // Addresses that are no account are left out, so the answer can be shorter than the request
    // and must not be matched by position.
    const list = call.texts('bareJIDs').flatMap(address => {
      const account = accounts.get(messenger.addresses.id(address))
      return account ? [accounts.record(account)] : []
    })
    return { list }
  },
  'POST /:id/:me/pubaccount/info': call => {
    const { accounts, messenger } = call.backend
    const account = accounts.get(messenger.addresses.id(call.params.id ?? ''))
    // For an unknown account the answer has no data field at all.
    return account ? { data: accounts.record(account) } : {}
  },

  /** What the service itself tells of goes to the member's own devices alone. */
  'POST /:me/onlineDeliverPacket': call => {
    const { messenger } = call.backend
    const from = readerOf(call)
    const category = call.text('category')
    const receivers = call.texts('userIds').map(messenger.addresses.id)
    // One receiver other than the sender is enough to refuse the whole packet: A sending to A
    // passes, A sending to A and B does not. The test stands before the push, so a refused packet
    // reaches nobody.
    if (servicePushes.has(category) && receivers.some(receiver => receiver !== from)) {
      throw new Refusal(403, '没有权限', undefined, 403)
    }
    // Attributes that are no object are replaced by an empty one, so the push has an object in any
    // case.
    const attributes = isFields(call.fields.attributes) ? call.fields.attributes : {}
    messenger.push(receivers, { category, from, attributes })
    return {}
  },
}
