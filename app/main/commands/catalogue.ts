/**
 * Lists the commands that tools can give to the client and builds the help from that same list.
 * The lookup goes through a map made at load, and the detailed help and the text for one command
 * rest on it, so an entry added to the list is known to both. A hidden command is found by the
 * lookup, but the overview leaves it out and the detailed help reports it as not found.
 */
interface CommandInput {
  name: string
  required?: boolean
  description: string
}

export interface CliCommand {
  name: string
  purpose: string
  inputs?: readonly CommandInput[]
  examples: readonly string[]
  /** Works, but stands in no list. */
  hidden?: boolean
}

/** What other programs on this computer can ask of the client. */
export const CLI_COMMAND_CATALOG: readonly CliCommand[] = [
  {
    name: 'search-message',
    purpose: '检索消息内容，可做全局自我检索或按稳定目标范围检索。',
    inputs: [
      { name: 'sender', description: '显式使用 sender=self 做全局自我检索。' },
      { name: 'member_id', description: '联系人稳定 ID。' },
      { name: 'group_id', description: '群聊稳定 ID。' },
      { name: 'period', description: 'day / week / month。' },
    ],
    examples: ['search-message --member_id="3681812" --period=week'],
  },
  { name: 'create-meeting', purpose: '创建腾讯会议。', examples: ['create-meeting'] },
  {
    name: 'join-meeting',
    purpose: '加入腾讯会议。',
    inputs: [
      { name: 'meetingCode', description: '会议号。' },
      { name: 'joinUrl', description: '入会链接。' },
    ],
    examples: ['join-meeting --meetingCode="769394325"'],
  },
  { name: 'end-meeting', purpose: '结束当前腾讯会议。', inputs: [], examples: ['end-meeting'] },
  {
    name: 'start-cast',
    purpose: '开始投屏。',
    inputs: [{ name: 'code', required: true, description: '投屏码。' }],
    examples: ['start-cast --code="6887"'],
  },
  {
    name: 'start-rooms-cast',
    purpose: '开始腾讯 Rooms 投屏。',
    inputs: [{ name: 'code', required: true, description: '6 位 Rooms 投屏码。' }],
    examples: ['start-rooms-cast --code="ABCDEF"'],
  },
  { name: 'stop-cast', purpose: '停止当前投屏。', inputs: [], examples: ['stop-cast'] },
  {
    name: 'capture-screen',
    purpose: '打开截图工具，并在用户完成截图后返回截图图片数据。',
    examples: ['capture-screen'],
  },
  {
    name: 'help',
    purpose: '查看 IPC 命令目录或某条命令的详细帮助。',
    inputs: [{ name: 'command', description: '要查看的命令名。' }],
    examples: ['help', 'help --command=create-meeting'],
  },
]

/**
 * If two entries had the same name, the later one would win. A map also keeps inherited names out:
 * `toString` finds nothing here.
 */
const byName = new Map(CLI_COMMAND_CATALOG.map(command => [command.name, command]))
const listed = () => CLI_COMMAND_CATALOG.filter(({ hidden }) => !hidden)

/**
 * Takes a value of any type, as it comes straight from a request. Spaces around a name are ignored
 * but case counts: ` help ` is found, `Help` and 5 give null.
 */
export const getCliCommandDefinition = (name: unknown): CliCommand | null =>
  (typeof name === 'string' && byName.get(name.trim())) || null

export const buildCliHelpOverview = () => listed().map(({ name, purpose }) => ({ command: name, purpose }))

export function buildCliHelpDetail(name: string) {
  const found = getCliCommandDefinition(name)
  // Hidden and unknown commands get the same answer, so help does not give a hidden one away.
  if (!found || found.hidden) return { command: name.trim(), found: false as const }
  const { purpose, inputs = [], examples } = found
  // Missing `inputs` become an empty list and a missing `required` becomes false, so that readers
  // need not handle gaps.
  return {
    command: found.name,
    found: true as const,
    purpose,
    inputs: inputs.map(({ required = false, ...input }) => ({ ...input, required })),
    examples,
  }
}

/** For people: of all commands, or of one. */
export function buildCliHelpText(name = ''): string {
  if (!name.trim()) {
    return [
      'Korvane IPC 可用命令：',
      '',
      ...listed().map(command => `  ${command.name.padEnd(18)}${command.purpose}`),
      '',
      '使用 IPC helper 的 `help --command=<命令>` 查看某条命令的参数与示例。',
    ].join('\n')
  }
  const detail = buildCliHelpDetail(name)
  if (!detail.found) {
    return [`未找到命令：${detail.command}`, '使用 IPC helper 的 `help` 查看全部命令。'].join('\n')
  }
  const { command, purpose, inputs, examples } = detail
  // Names are filled up to 16 places with no space after them: `code` gets 12 spaces, while a name
  // of 16 characters or more would touch the mark that follows.
  const inputLines = inputs.map(
    input => `  --${input.name.padEnd(16)}${input.required ? '(必填)' : '(可选)'} ${input.description}`,
  )
  // A command without examples shows its bare name in their place.
  return [
    `${command} — ${purpose}`,
    '',
    ...(inputs.length ? ['参数：', ...inputLines] : ['参数：无']),
    '',
    '示例：',
    ...(examples.length ? examples : [command]).map(example => `  ${example}`),
  ].join('\n')
}
