import { computed, ref } from 'vue'
import { isRobot } from '#common/ids'
import { type Fields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import { Toast, oneAtATime } from '#web/base'
import { normalizeSelectedMembers } from '#web/shared/forwarding/targets'
import type { FileChat } from '../fileChat'
import { membersOf } from '../membersOf'
import {
  type RightsRow,
  addedRow,
  changesIn,
  isRemovable,
  ownerRow,
  requestOf,
  storedRow,
} from './rightsTable'
import { PermissionRole, REMOVE, offeredRoles, toDocGroupType } from './roles'

const { permissionSet } = serviceApi
const mostPicked = 200

interface Manager {
  memberId: string
  name: string
  affiliation: string
}

/** Who may do what with one file or folder, and what the user has changed of it so far. */
export function useRights({ chat, fid, entityType }: { chat: FileChat; fid: string; entityType?: number }) {
  const scope = { qzId: chat.spaceId, entityType }
  const groupId = chat.group?.getGid() || chat.groupId
  const rows = ref<RightsRow[]>([])
  const managers = ref<Manager[]>([])
  const ticked = ref(new Set<string>())
  const levels = ref(new Set<number>())
  const keyword = ref('')
  const isLoading = ref(true)
  const hasFailed = ref(false)
  let defaultRole: number = PermissionRole.ONLY_REVIEW_17

  /** Filter and search hide rows, and change nothing else. */
  const shown = computed(() =>
    rows.value.filter(
      ({ name, roleId }) =>
        (!levels.value.size || levels.value.has(roleId)) && name.includes(keyword.value.trim()),
    ),
  )
  const tickable = computed(() => shown.value.filter(({ kind }) => kind !== 'owner'))
  /** What nobody sees is not meant. */
  const tickedRows = computed(() => shown.value.filter(({ key }) => ticked.value.has(key)))
  const isAllTicked = computed(
    () => tickable.value.length > 0 && tickable.value.every(({ key }) => ticked.value.has(key)),
  )
  const changes = computed(() => changesIn(rows.value))

  async function loadRows() {
    isLoading.value = true
    const roleIdList = Object.values(PermissionRole)
    const reply = await permissionSet.getGroupAuthList({ ...scope, fid, roleIdList })
    isLoading.value = false
    hasFailed.value = isError(reply)
    if (isError(reply)) return
    const { authGroup, authMemberList } = reply
    rows.value = [
      ownerRow(),
      ...(authGroup ? [storedRow('group', chat.entity?.name ?? '', authGroup)] : []),
      ...(authMemberList ?? []).map(member => storedRow('member', member.memberName, member)),
    ]
  }
  async function loadManagers() {
    const reply = await permissionSet.getManagerOnAuthTarget({ ...scope, fid, groupId })
    if (isError(reply)) return
    managers.value = (reply.list ?? []).map(one => ({ ...one, memberId: String(one.memberId) }))
  }
  async function loadDefault() {
    const groupType = chat.group?.isCoopGroup() ? 4 : toDocGroupType(chat)
    const reply = await permissionSet.getGroupDocDefaultPermis({
      qzId: Number(chat.spaceId),
      groupId: chat.groupId,
      groupType,
      entityType,
    })
    if (!isError(reply)) defaultRole = Number(reply.defaultRoleId) || defaultRole
  }
  const load = () => Promise.all([loadRows(), loadManagers(), loadDefault()])

  function choose(targets: readonly RightsRow[], roleId: number, isOwnChoice: boolean) {
    const keys = new Set(targets.map(({ key }) => key))
    rows.value = rows.value.map(row =>
      keys.has(row.key)
        ? {
            ...row,
            roleId,
            isChanged: true,
            isOwnChoice: row.isOwnChoice || (isOwnChoice && row.roleId !== roleId),
          }
        : row,
    )
    ticked.value = new Set()
  }

  /** Members who were added before keep the level that they were given. */
  function add(picked: readonly Fields[]) {
    const chosen = normalizeSelectedMembers({ members: [...picked] })
    if (!chosen.length) return
    const known = new Set([
      ...managers.value.map(({ memberId }) => memberId),
      ...rows.value.filter(({ stored }) => stored).map(({ key }) => key),
    ])
    const before = new Map(rows.value.map(row => [row.key, row]))
    const added = chosen
      .filter(({ member_id = '' }) => member_id && !known.has(member_id))
      .map(({ member_id = '', name = '', avatar }) => {
        const earlier = before.get(member_id)
        return earlier && earlier.roleId !== REMOVE ? earlier : addedRow(member_id, name, avatar, defaultRole)
      })
    const [owner, ...others] = rows.value.filter(({ kind, stored }) => kind === 'owner' || stored)
    rows.value = [...(owner ? [owner] : []), ...added, ...others]
    ticked.value = new Set(added.map(({ key }) => key))
  }

  async function pickMembers() {
    const fixed = new Set([
      ...managers.value.map(({ memberId }) => memberId),
      ...rows.value
        .filter(({ kind, roleId }) => kind === 'member' && roleId !== REMOVE)
        .map(({ key }) => key),
    ])
    const members = chat.group ? await membersOf(chat.group) : []
    const data = members
      .filter(({ id }) => !isRobot(id))
      .map(({ id, roster }) => ({
        id,
        memberId: id,
        name: roster?.name ?? id,
        avatar: roster?.photo,
        checked: fixed.has(id),
        isRequired: fixed.has(id),
      }))
    const tab = { title: lang('群成员'), key: 'list', type: 'list' as const, hasMore: false, data }
    return pageActions.openWebDialog({
      resourceType: 'selectMembers',
      meta: {
        crossTenant: 0,
        tenantId: chat.tenantId,
        customTabs: [
          {
            ...tab,
            onSearch: (text, answer) => answer(data.filter(({ name }) => name.includes(text))),
          },
        ],
        tabKeys: ['list'],
        maxSelectCount: mostPicked,
        headTitle: lang('选择成员'),
        onConfirm: ({ customTab = [] }) =>
          add(customTab.flatMap(one => recordsOf(one.data)).filter(({ checked }) => checked)),
      },
    })
  }

  /** Says whether the service has taken the changes. */
  const [save, isSaving] = oneAtATime(async () => {
    const reply = await permissionSet.setMemberFileAuth({
      fid,
      groupId,
      ...requestOf(changes.value),
      ...scope,
    })
    if (isError(reply)) Toast(textOf(reply.response.message))
    else Toast({ message: lang('权限修改成功'), type: 'success', position: 'top' })
    return !isError(reply)
  })

  return {
    rows,
    shown,
    managers,
    ticked,
    tickedRows,
    isAllTicked,
    levels,
    keyword,
    isLoading,
    hasFailed,
    isSaving,
    changes,
    load,
    choose,
    add,
    pickMembers,
    save,
    /** Removal is offered where all of the rows allow it. */
    rolesFor: (targets: readonly RightsRow[]) => [
      ...offeredRoles,
      ...(targets.length && targets.every(isRemovable) ? [{ roleId: REMOVE, tip: '' }] : []),
    ],
    tick(key: string) {
      if (!ticked.value.delete(key)) ticked.value.add(key)
    },
    tickAll() {
      ticked.value = new Set(isAllTicked.value ? [] : tickable.value.map(({ key }) => key))
    },
  }
}
