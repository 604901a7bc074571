/*
 * Builds a member's list of conversation filters from fixed presets and the groups that the member
 * has made. What the member changed about a preset is kept apart, as 'presetCategory' records
 * holding only code, sort and show, while own groups are whole 'category' records. `categories`
 * merges both into one sorted list on each read. The routes that write change the records first,
 * then push the change, and add and update answer with the entry as the merged list now shows it.
 */
import { keyAccounts } from '../../company/conversations'
import { type Call, isFields } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'

/** The filters that everybody's conversation list has after that of all, in their order; the last two begin hidden. */
const presets: [code: string, name: string, show: number][] = [
  ['1', '@我', 1],
  ['2', '单聊', 1],
  ['3', '未读', 1],
  [keyAccounts.categoryCode, keyAccounts.labelName, 1],
  ['4', '稍后处理', 1],
  ['5', '特别关注', 1],
  ['6', '订阅号', 1],
  ['10', '加急', 0],
  ['-10', '智能体', 0],
]
/**
 * Every group of a member's own carries this one code, so only the id tells such groups apart.
 */
const customCode = '100'

/** The ids of members' own groups lie above the codes of the general filters, which clients use like ids. */
const firstId = 10_000
/**
 * Record 3 goes out as '10003', and `recordId` turns '10003' back into 3. Both must use the same
 * offset, or changes would reach the wrong record.
 */
const groupId = (id: number) => String(firstId + id)
const recordId = (id: unknown) => Number(id) - firstId

function categories(call: Call) {
  const { records } = call.backend
  const { member } = call.session
  const changed = new Map(records.list(member, 'presetCategory').map(entry => [entry.code, entry]))
  // A stored value wins even when it is 0, which is why `??` is used: a preset hidden with show 0
  // would otherwise fall back to its default of 1.
  const general = presets.map(([code, name, show], index) => ({
    id: `preset${code}`,
    code,
    name,
    preset: code === keyAccounts.categoryCode ? 0 : 1,
    show: changed.get(code)?.show ?? show,
    sort: changed.get(code)?.sort ?? index + 1,
  }))
  // The sort before the spread is only a default that a stored sort replaces. With nine presets,
  // the first own group without one gets 10. The id comes after the spread, so that clients see
  // the shifted one.
  const own = records.list(member, 'category').map(({ id, ...category }, index) => ({
    sort: presets.length + index + 1,
    ...category,
    id: groupId(id),
    code: customCode,
    preset: 0,
  }))
  // Equal sort numbers keep their order here, so a general filter stands before an own group with
  // the same number.
  return [...general, ...own].sort((one, other) => one.sort - other.sort)
}

/** The member's other devices load the list again. */
function tellChange(call: Call) {
  const member = String(call.session.member)
  call.backend.messenger.push([member], {
    category: 'EC_LINK:MESSAGE_CATEGORY:UPDATE',
    from: member,
    attributes: { source: 'pc' },
  })
}

const chatListOf = (call: Call) => (Array.isArray(call.fields.chatList) ? call.fields.chatList : [])

export const categoryRoutes: Routes = {
  'GET /customCategory/pc/getList': categories,
  'POST /customCategory/pc/add': call => {
    const name = call.text('name').trim()
    if (!name) throw new Refusal(400, '请输入分组名称')
    const added = call.backend.records.add(call.session.member, 'category', {
      name,
      chatList: chatListOf(call),
      show: 1,
    })
    tellChange(call)
    return categories(call).find(({ id }) => id === groupId(added.id))
  },
  'POST /customCategory/pc/update': call => {
    const changes = { name: call.text('name').trim(), chatList: chatListOf(call) }
    const id = recordId(call.text('id'))
    // A falsy result means that the member has no such group; the 404 is thrown before anything is
    // pushed.
    if (!call.backend.records.change(call.session.member, 'category', id, changes)) {
      throw new Refusal(404, '分组不存在')
    }
    tellChange(call)
    return categories(call).find(category => category.id === groupId(id))
  },
  'POST /customCategory/pc/delete': call => {
    call.backend.records.remove(call.session.member, 'category', recordId(call.text('id')))
    tellChange(call)
    return {}
  },
  'POST /customCategory/pc/reorder': call => {
    const { records } = call.backend
    const { member } = call.session
    const list = (Array.isArray(call.fields.sortList) ? call.fields.sortList : []).filter(isFields)
    const sorted = list.map(entry => ({
      id: String(entry.id),
      sort: Number(entry.sort) || 0,
      show: Number(entry.show) || 0,
    }))
    // Ids such as 'preset-10' are cut to the code '-10', the key by which `categories` looks up
    // the changes.
    records.replace(
      member,
      'presetCategory',
      sorted
        .filter(({ id }) => id.startsWith('preset'))
        .map(({ id, sort, show }) => ({ code: id.slice('preset'.length), sort, show })),
    )
    // Entries of presets pass through here too. `recordId('preset1')` is NaN, so this loop relies
    // on `change` finding no record for it.
    for (const { id, sort, show } of sorted) records.change(member, 'category', recordId(id), { sort, show })
    tellChange(call)
    return {}
  },
}
