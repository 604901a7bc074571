import { spawn } from 'node:child_process'

/**
 * Runs a plug-in's file by a program of the client's in a process of its own. On Windows a client that was started for a
 * link or at the login has no console: by itself the system would open one, and end the process when that is closed.
 */
export const startProcess = (program: string, file: string, env: NodeJS.ProcessEnv) =>
  spawn(process.execPath, [program, file], {
    env,
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
  })
