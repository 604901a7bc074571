/*
 * Tells who holds which role on an entry and who manages it, and changes these roles and the
 * default role of a library. Before anything is read or changed, entryFor or placeOf refuses
 * members without access. Changing an entry's rights takes the role to manage it; changing the
 * default takes an owner or admin of the group.
 */
import type { Routes } from '../../http/routes'
import { type RightsChange, roles } from '../../library/rights'
import { entryFor, ownerName, placeOf, refused } from './place'

export const rightsRoutes: Routes = {
  'GET /rest/pc/auth/group/list': call => {
    const { rights } = call.backend.library
    const entry = entryFor(call, call.text('fid'))
    const described = rights.holding(entry).map(({ id, member, roleId, from }) => {
      // Spreading an undefined `from` adds nothing, so the two position fields appear only for a
      // right that comes from another entry.
      const own = { id, roleId, ...(from && { authPositionFlag: true, authPositionName: from.title }) }
      // A right without a member is the group's, and is picked out as authGroup below.
      if (!member) return { member, ...own }
      const backup = from ? undefined : rights.fallBack(entry, member)
      return {
        member,
        ...own,
        memberId: member,
        memberName: ownerName(call, member),
        avatar: call.backend.people.get(Number(member))?.photo,
        ...(backup && { backupRoleId: backup.roleId, backupFileTitle: backup.from?.title }),
      }
    })
    return {
      authGroup: described.find(({ member }) => !member),
      authMemberList: described.filter(({ member }) => member),
    }
  },
  'GET /rest/pc/auth/group/managerOnAuthTarget': call => {
    const entry = entryFor(call, call.text('fid'))
    const list = call.backend.library
      .managersOf(entry)
      .map(({ member, affiliation }) => ({ memberId: member, name: ownerName(call, member), affiliation }))
    return { list }
  },
  'POST /rest/pc/auth/group': call => {
    // This check has to come first, since rights.change isn't told who asks.
    const { fid } = entryFor(call, call.text('fid'), roles.manage)
    call.backend.library.rights.change(fid, call.fields as RightsChange)
    return {}
  },

  'GET /rest/pc/auth/group/getGroupDefaultRole': call => ({
    defaultRoleId: call.backend.library.rights.defaultRole(placeOf(call, '0').library),
  }),
  'POST /rest/pc/auth/group/saveGroupDefaultRole': call => {
    const { library, member } = placeOf(call, '0')
    const { messenger } = call.backend
    const group = call.backend.library.groupOf(library)
    // Where there is no group this stays undefined, and the request is refused like that of an
    // ordinary member.
    const affiliation = group && messenger.groups.memberOf(group.id, member)?.affiliation
    if (affiliation !== 'owner' && affiliation !== 'admin') throw refused()
    // A missing, zero or unreadable roleId falls back to the download role.
    call.backend.library.rights.setDefaultRole(library, Number(call.text('roleId')) || roles.download)
    return {}
  },
}
