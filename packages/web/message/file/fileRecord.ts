import { getImFileType } from '#common/fileKinds'
import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { senderOf } from '#web/shared/senders'

/** Where a file's message stands. */
export interface FilePlace {
  entityType?: number
  narrow?: boolean
  /** In a chat record: what is known of the conversation that it came from. */
  narrowWpsNeedInfo?: Record<string, unknown>
}

/** A file as a message holds it. */
export interface ChatFileRecord {
  fid: string
  /** What its transfer goes by. */
  key: string
  name: string
  type: string
  size: number
  /** A copy on this computer. */
  location: string
  defaultIco: string
  fileEdit: boolean
  fileDigest: string
}

export function readFile(content: unknown): ChatFileRecord {
  const file = fieldsOf(content)
  const [path, type, fid] = [textOf(file.path), textOf(file.type), textOf(file.fid)]
  const name = textOf(file.name) || path.split('/').at(-1)!
  return {
    fid,
    key: fid || path,
    name: type && !name.includes(`.${type}`) ? `${name}.${type}` : name,
    type,
    size: numberIn(file.size) ?? 0,
    location: textOf(file.location),
    defaultIco: textOf(file.defaultIco),
    fileEdit: file.fileEdit === true,
    fileDigest: textOf(file.fileDigest),
  }
}

export const groupOf = ({ opposite }: IMMessage) => (opposite instanceof IMGroup ? opposite : undefined)

export function spaceOf(message: IMMessage, { entityType, narrow, narrowWpsNeedInfo }: FilePlace): string {
  if (narrow && narrowWpsNeedInfo) return textOf(narrowWpsNeedInfo.fileQzId)
  const own = entityType === 1 && groupOf(message)?.getSpaceId()
  return own || textOf(vuexBridge.getLogonUser()?.qz_id)
}

/** A group's id with the file service. A single chat has none. */
export function fileGroupId(group?: IMGroup): string {
  if (!group) return ''
  if (group.isInnerGroup()) return group.getGid()
  return group.isProjectGroup() ? (group.businessId ?? '') : group.id
}

const recordOwners: Record<string, number> = {
  '': 4,
  innerGroupMember: 1,
  projectGroupMember: 2,
  generalGroupMember: 3,
}

/** What the pages of the document service are told of the file of a message. */
export function documentOf(message: IMMessage, place: FilePlace): Fields {
  const { type, data, from } = message
  const content = fieldsOf(data.content)
  const isChat = type === 'chat'
  const group = groupOf(message)
  const common = { ...content, entityType: place.entityType, qzId: spaceOf(message, place), isChat }
  if (place.narrow && place.narrowWpsNeedInfo) {
    const { creator, creatorName, groupId, typeForSelect } = place.narrowWpsNeedInfo
    const entity = isChat ? null : { ...group, typeForSelect }
    return {
      ...common,
      creator,
      creatorName,
      groupId,
      entity,
      imFileType: recordOwners[textOf(typeForSelect)],
    }
  }
  const sender = senderOf(message)
  return {
    ...common,
    creator: sender?.id,
    creatorName: message.fromRoster?.name ?? textOf(fieldsOf(from).spellName),
    groupId: fileGroupId(group),
    entity: isChat ? null : { ...group, typeForSelect: group?.getGroupTypeForSelect() },
    imFileType: getImFileType(isChat ? { type: 'roster' } : { groupType: group?.groupType }),
  }
}
