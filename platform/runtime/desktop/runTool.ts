import { execFile } from 'node:child_process'

export interface ToolResult {
  code: number
  stdout: string
  stderr: string
}

interface ToolOptions {
  limit?: number
  input?: string
  env?: Record<string, string>
  /** Gets the number of the process. */
  started?(pid: number): void
}

/**
 * Runs a program with its arguments as they are, never through a command shell. Ends with the program, whatever
 * its exit code; rejects when it cannot be started or takes longer than `limit` milliseconds.
 */
export function runTool(
  program: string,
  args: readonly string[],
  { limit = 0, input, env, started }: ToolOptions = {},
): Promise<ToolResult> {
  return new Promise((done, failed) => {
    const options = {
      timeout: limit,
      maxBuffer: 1 << 26,
      windowsHide: true,
      env: { ...process.env, ...env },
    }
    const child = execFile(program, [...args], options, (error, stdout, stderr) => {
      if (!error) return done({ code: 0, stdout, stderr })
      if (typeof error.code === 'number') return done({ code: error.code, stdout, stderr })
      failed(error.killed ? new Error(`${program} took too long`, { cause: error }) : error)
    })
    if (child.pid) started?.(child.pid)
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  })
}
