import { createCli } from '#main/commands/cli'
import { defineActions, type Shell } from '#main/types'

/** Commands of other programs on this computer. */
export function commandActions(shell: Shell) {
  const cli = createCli(shell)
  shell.beforeQuit('cli', cli.shutdownCli)
  return defineActions({
    'cli-start': () => cli.startCli(),
    'cli-command-result': (_window, result: { requestId: string; [field: string]: unknown }) =>
      cli.resolveCliCommandResult(result),
  })
}
