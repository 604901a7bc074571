import { type Fields, fieldsOf, fromJson, numberIn, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { type Peer, KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { IMRoster } from '#im/cache/rosters/roster'
import { envFlags } from '#common/appConfig'

/** A command that the tenant offers behind a slash. One with parts leads to them. */
export interface ShortcutCommand {
  /** By language alias. */
  i18n: Record<string, string>
  logo: string
  instruction?: ShortcutCommand[]
  /** 0: a link to a function of the client, 1 and 3: a web page. */
  pcAppType?: number
  pcLink: string
  serviceCode: string
  robotId: string
  enableFlag?: number
  /** The kinds of conversation that offer it. */
  isCollaborative: boolean
  isInternal: boolean
  isSingleChat: boolean
}

export type ConversationKind = 'isCollaborative' | 'isInternal' | 'isSingleChat'

/** In the language of now. */
export const nameOf = ({ i18n }: Pick<ShortcutCommand, 'i18n'>): string =>
  i18n[vuexBridge.getLanguage().alias ?? ''] || i18n.zh_CN || ''

function readNames(given: unknown): Record<string, string> {
  const names = typeof given === 'string' ? fromJson(given) : given
  return Object.fromEntries(Object.entries(fieldsOf(names)).map(([alias, name]) => [alias, textOf(name)]))
}

/** A part without a picture has that of its command. */
function readCommand(given: Fields, ofCommand = ''): ShortcutCommand {
  const { name, commandInstruction, instruction } = given
  const logo = textOf(given.logo) || textOf(given.icon) || ofCommand
  const isShown = Boolean(Number(given.isShow))
  const isOffered = (kind: ConversationKind) => isShown && Boolean(Number(given[kind]))
  return {
    i18n: readNames(commandInstruction ?? name),
    logo,
    instruction: Array.isArray(instruction)
      ? recordsOf(instruction).map(part => readCommand(part, logo))
      : undefined,
    pcAppType: numberIn(given.pcAppType),
    pcLink: textOf(given.pcLink),
    serviceCode: textOf(given.serviceCode),
    robotId: textOf(given.robotId),
    enableFlag: numberIn(given.enableFlag),
    isCollaborative: isOffered('isCollaborative'),
    isInternal: isOffered('isInternal'),
    isSingleChat: isOffered('isSingleChat'),
  }
}

/** Neither meetings nor casts start from here on Linux; a command with one of them is left out whole. */
const missingLinks = ['drumlet://liveMeet', 'drumlet://korvaneCast']
const isUsable = ({ instruction = [] }: ShortcutCommand) =>
  !envFlags.linux || !instruction.some(({ pcLink }) => missingLinks.includes(pcLink))

/** What a conversation of that kind offers. A command whose parts all belong elsewhere goes with them. */
export const commandsFor = (
  commands: readonly ShortcutCommand[],
  kind: ConversationKind,
): ShortcutCommand[] =>
  commands.flatMap(command => {
    if (!command.instruction) return command
    const instruction = command.instruction.filter(part => part[kind])
    return instruction.length ? { ...command, instruction } : []
  })

const HOUR = 3_600_000
const MOST_TENANTS = 3

interface TenantCommands {
  commands: ShortcutCommand[]
  updateTime: number
}
/** Whichever was read last stands at the end. */
const known = new Map<string, TenantCommands>()

/** Gives nothing when the service gives none: the caller keeps what he had. */
async function load(tenantId: string): Promise<ShortcutCommand[] | undefined> {
  const now = KWIMCache.clock.now()
  const found = known.get(tenantId)
  if (found && Math.abs(now - found.updateTime) < HOUR) {
    known.delete(tenantId)
    known.set(tenantId, found)
    return found.commands
  }
  const reply = await serviceApi.pile.getShortcut({ tenantId })
  if (isError(reply)) {
    logger.error({ message: '获取当前空间租户快捷指令失败', extra: { tenantId, reason: reply.message } })
    return found?.commands
  }
  const given: unknown = reply
  if (!Array.isArray(given) || !given.length) return found?.commands
  const commands = recordsOf(given)
    .map(command => readCommand(command))
    .filter(isUsable)
  known.delete(tenantId)
  known.set(tenantId, { commands, updateTime: now })
  const [oldest] = known.keys()
  if (known.size > MOST_TENANTS && oldest) known.delete(oldest)
  return commands
}

function placeOf(entity?: Peer): [kind: ConversationKind, tenantId?: string] | undefined {
  if (entity instanceof IMRoster) return ['isSingleChat', vuexBridge.getTenantId()]
  if (!(entity instanceof IMGroup)) return
  if (entity.isCoopGroup()) return ['isCollaborative', entity.ytenantId]
  return entity.isInnerGroup() ? ['isInternal', entity.ytenantId] : undefined
}

/** The commands of a conversation; nothing when nobody knows them now. */
export async function getShortcutCommands(entity?: Peer): Promise<ShortcutCommand[] | undefined> {
  const [kind, tenantId] = placeOf(entity) ?? []
  if (!kind || !tenantId) return []
  const commands = await load(tenantId)
  return commands && commandsFor(commands, kind)
}
