import { buildCliHelpDetail, buildCliHelpOverview, buildCliHelpText } from '#main/commands/catalogue'
import { buildCliPayload, type CliPayload, getCliCommandTimeoutMs } from '#main/commands/payload'
import { createCliResults, type CliResult } from '#main/commands/results'
import { createCliServer } from '#main/commands/server'
import { socketPlace } from '#main/commands/socketPlace'
import type { Shell } from '#main/types'

/** In the shell's store: what waits for the main page to listen. */
export const CLI_COMMAND_KEY = 'app-cli-command'
/** Test clients leave the place to the one that people work with. */
const silentStages = ['daily', 'test', 'pre']

/** The command that help is wanted for; the request's own `command` is taken. */
function helpTopic({ rawArgv }: CliPayload) {
  const words = Array.isArray(rawArgv) ? rawArgv.filter(word => typeof word === 'string') : []
  return words.find(word => word.startsWith('--command='))?.slice('--command='.length) ?? ''
}

function help(payload: CliPayload): CliResult {
  const topic = helpTopic(payload)
  return {
    ok: true,
    requestId: payload.requestId,
    text: buildCliHelpText(topic),
    ...(topic ? { detail: buildCliHelpDetail(topic) } : { commands: buildCliHelpOverview() }),
  }
}

/** Tools on this computer give commands to the client, and the main page runs them. */
export function createCli(
  {
    windowManager,
    bus,
    mainStore,
    ctx,
    loggers,
  }: Pick<Shell, 'windowManager' | 'bus' | 'mainStore' | 'ctx' | 'loggers'>,
  place = socketPlace(),
) {
  const { logger } = loggers
  const results = createCliResults()
  const server = createCliServer(place, run, logger)
  let starting: Promise<boolean> | undefined

  const waiting = () => (mainStore.get(CLI_COMMAND_KEY) as CliPayload[] | undefined) ?? []

  function keep(payloads: CliPayload[]) {
    if (payloads.length) mainStore.set(CLI_COMMAND_KEY, payloads)
    else mainStore.delete(CLI_COMMAND_KEY)
  }

  function handOver(payload: CliPayload) {
    const main = windowManager.mainWindow
    if (main && bus.isSubscribed(main.webContents.id, 'cli-command'))
      bus.emitToWin('cli-command', payload, main)
    else keep([...waiting(), payload])
  }

  async function run(request: unknown): Promise<CliResult> {
    const payload = buildCliPayload(request)
    if (!payload) return { ok: false, code: 'CLI_INVALID_PAYLOAD', error: 'Invalid CLI command payload' }
    const { command, requestId, rawArgv: _argv, time: _time, ...parameters } = payload
    // Codes and links of meetings let anybody in.
    const extra = { command, params: Object.keys(parameters) }
    logger.info({ message: '接收到 CLI 命令', traceId: requestId, extra })
    if (command === 'help') return help(payload)
    const isNew = !results.isWaiting(requestId)
    const result = results.waitForCliCommandResult(requestId, getCliCommandTimeoutMs(payload))
    if (!isNew) return result
    handOver(payload)
    const settled = await result
    // Its time is over: no window may run it later.
    keep(waiting().filter(({ requestId: id }) => id !== requestId))
    return settled
  }

  return {
    /** The main page is signed in and connected: what waited for it can go. */
    async startCli() {
      if (silentStages.includes(ctx.pcStage)) return { ok: false, skipped: true as const, reason: 'alpha' }
      const waited = waiting()
      keep([])
      waited.forEach(handOver)
      if (await server.isCliServerRunning())
        return { ok: true, skipped: true as const, reason: 'already-started' }
      starting ??= server.startCliServer().finally(() => (starting = undefined))
      if (await starting) return { ok: true, started: true as const }
      return { ok: true, skipped: true as const, reason: 'other-client' }
    },
    resolveCliCommandResult: results.resolveCliCommandResult,
    async shutdownCli() {
      results.clearCliCommandResults()
      await server.stopCliServer()
    },
  }
}
