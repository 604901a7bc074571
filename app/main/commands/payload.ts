import { getCliCommandDefinition } from '#main/commands/catalogue'

export const CLI_COMMAND_TIMEOUT_MS = 60_000
/** The user chooses what he wants in the picture. */
export const CLI_CAPTURE_SCREEN_COMMAND_TIMEOUT_MS = 120_000
export const CLI_FILE_COMMAND_TIMEOUT_MS = 600_000

/** What a tool asks, as the main page gets it: the command's own fields beside the fixed ones. */
export interface CliPayload {
  command: string
  requestId: string
  rawArgv: unknown
  /** When the shell passed it on. */
  time: number
  [parameter: string]: unknown
}

export const createCliRequestId = () => `cli-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`

/** Nothing for a request whose command is not in the catalogue. */
export function buildCliPayload(request: unknown): CliPayload | null {
  if (typeof request !== 'object' || request === null) return null
  const { command, requestId, rawArgv, event: _event, ...parameters } = request as Record<string, unknown>
  const known = getCliCommandDefinition(command)
  if (!known) return null
  return {
    ...parameters,
    command: known.name,
    requestId: requestId ? String(requestId) : createCliRequestId(),
    rawArgv,
    time: Date.now(),
  }
}

const hasFile = ({ filePath }: CliPayload) => typeof filePath === 'string' && filePath.trim() !== ''

export function getCliCommandTimeoutMs(payload: CliPayload): number {
  if (payload.command === 'capture-screen') return CLI_CAPTURE_SCREEN_COMMAND_TIMEOUT_MS
  return hasFile(payload) ? CLI_FILE_COMMAND_TIMEOUT_MS : CLI_COMMAND_TIMEOUT_MS
}
